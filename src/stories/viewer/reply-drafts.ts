// What was written under a story and hasn't arrived, and what it left as: it stands there again, also after the app was killed.
import { deviceMemory } from '../../core/device'
import { S } from '../../core/state'

type Drafts = Record<string, { text: string; at: number }>
const DAY_MS = 86_400_000

const place = (): string => `typed:${S.me?.id ?? 0}:stories`
const all = (): Drafts => deviceMemory.json<Drafts>(place()) ?? {}

/** `to` is a story, or with a place behind it the question that stands there. */
export function replyDraft(to: number | string): string {
  return all()[to]?.text ?? ''
}

/** Without a text it goes; those of stories that are over go too. */
export function keepReplyDraft(to: number | string, text = ''): void {
  const { [to]: _, ...others } = all()
  const now = Date.now()
  const kept = Object.entries(others).filter(([, { at }]) => now - at < DAY_MS)
  if (text.trim()) kept.push([String(to), { text, at: now }])
  // Signing out tells of whatever is begun.
  if (kept.length) deviceMemory.setJson(place(), Object.fromEntries(kept))
  else deviceMemory.del(place())
}
