// Two members of staff in one record: each saves only what they have changed.
import { changesOf, clashesOf, same } from '../../core/pure/card-editing'
import { faDecimal } from './digits'
import { admErr, outcomeOpen } from './save'
import { openSheet } from './state'

/** What a choice is kept as says nothing to people. */
const isKey = (value: string): boolean => /^([a-z]+|\d+)$/.test(value)
const isList = (value: unknown): boolean =>
  typeof value === 'object' || (typeof value === 'string' && /^[[{]|\n/.test(value))

/** What people read in a value; a list may be kept as JSON or as lines. */
function textsIn(value: unknown): string[] {
  if (typeof value === 'number') return [faDecimal(value)]
  if (value && typeof value === 'object') return Object.values(value).flatMap(textsIn)
  if (typeof value !== 'string' || !value || isKey(value)) return []
  try {
    return /^[[{]/.test(value) ? textsIn(JSON.parse(value)) : value.split('\n')
  } catch {
    return [value]
  }
}

const MOST_TOLD = 3
const LONGEST = 40
/** What somebody else has made of a value; of a list, what came and what went. */
function newsOf(before: unknown, now: unknown): string {
  const [old, fresh] = [textsIn(before), textsIn(now)]
  const told = (texts: string[], others: string[], sign = ''): string[] =>
    texts
      .filter(text => !others.includes(text))
      .slice(0, MOST_TOLD)
      .map(text => `${sign}«${text.length > LONGEST ? `${text.slice(0, LONGEST)}…` : text}»`)
  const news = isList(now) ? [...told(fresh, old), ...told(old, fresh, 'بدونِ ')] : told(fresh, [])
  return news.length ? ` (${news.join('، ')})` : ''
}

/** Lays one's own changes over a record as it is now. */
export interface Overlay<T> {
  /** An earlier save was sent and may have landed: even a form that looks unchanged may have to undo it. */
  readonly wrote: boolean
  /** Fails once, naming the fields that somebody else has changed meanwhile; at the next try one's own values win. */
  lay(changes: Partial<T>, now: T): T
  /** Lays the changes over the record and sends the result. It remembers what was sent, because that may land though its answer gets lost. */
  save<Answer>(changes: Partial<T>, now: T, send: (laid: T) => Promise<Answer>): Promise<Answer>
  /** Takes this as the record that the person has seen last. */
  saw(now: T): void
}

export function overOthers<T extends object>(first: T, names: Partial<Record<keyof T, string>>): Overlay<T> {
  let seen = first
  const sent: Partial<T>[] = []
  const saw = (now: T): void => {
    seen = now
  }

  function lay(touched: Partial<T>, now: T): T {
    // Values from one's own earlier tries, whose answers got lost, aren't somebody else's. A field that was put back since has to be sent as well.
    const isOwn = (key: keyof T): boolean => sent.some(one => key in one && same(now[key], one[key]))
    const own = sent.flatMap(one => Object.keys(one) as (keyof T)[]).filter(isOwn)
    const changes = { ...(Object.fromEntries(own.map(key => [key, first[key]])) as Partial<T>), ...touched }
    const both = clashesOf(changes, seen, now).filter(key => !isOwn(key))
    const theirs = both.map(key => `${names[key] ?? key}${newsOf(seen[key], now[key])}`)
    saw(now)
    if (!both.length) return { ...now, ...changes }
    throw admErr(
      `در این فاصله مدیرِ دیگری هم این‌ها را عوض کرده: ${theirs.join('، ')}. نوشتهٔ خودت را می‌خواهی؟ دوباره بزن`,
    )
  }

  return {
    get wrote() {
      return sent.length > 0
    },
    lay,
    saw,
    async save(touched, now, send) {
      const laid = lay(touched, now)
      const sheet = openSheet()
      sent.push(changesOf(now, laid))
      let mayLand = false
      try {
        return await send(laid)
      } catch (failure) {
        mayLand = outcomeOpen(failure)
        throw failure
      } finally {
        if (sheet) sheet._sent = mayLand
      }
    },
  }
}
