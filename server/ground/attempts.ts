// Guessing passwords and codes must take longer than anybody has.
import { Refusal } from './api'
import { now } from './clock'
import { here } from './here'
import { amount } from './settings'

const counts = new Map<string, { tries: number; until: number }>()

/**
 * Counts one try under each of these names before it is judged, so that many at once don't slip through; refuses when
 * there were too many. The answer takes the try back: call it when the secret was right.
 */
export function attempt(
  limits: Record<string, number>,
  minutes = 15,
  words = 'تلاش‌های ناموفق زیاد شد — چند دقیقهٔ دیگر دوباره امتحان کن',
): () => void {
  for (const [name, { until }] of counts) if (until <= now()) counts.delete(name)
  for (const [name, most] of Object.entries(limits)) {
    const count = counts.get(name)
    if (count && count.tries >= most) {
      throw new Refusal(words, 429, { retry_after: Math.ceil((count.until - now()) / 1000) })
    }
  }
  for (const name of Object.keys(limits)) {
    const count = counts.get(name)
    if (count) count.tries++
    else counts.set(name, { tries: 1, until: now() + minutes * 60_000 })
  }
  return () => {
    for (const name of Object.keys(limits)) {
      const count = counts.get(name)
      if (count) count.tries--
    }
  }
}

/**
 * How much of something one address may have. Thousands of people sit behind a carrier's, so it is far more than a family needs.
 * A trial's people all come from this machine: there only what its setting names is a limit.
 */
export function perAddress(setting: string, usual: number): number {
  return amount(setting) || (here.trial ? Infinity : usual)
}
