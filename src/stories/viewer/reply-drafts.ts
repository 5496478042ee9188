// What was written under a story and hasn't arrived: it stands there again, also after the app was killed.
import { deviceMemory } from '../../core/device'
import { S } from '../../core/state'

type Drafts = Record<number, { text: string; at: number }>
const DAY_MS = 86_400_000

const place = (): string => `typed:${S.me?.id ?? 0}:stories`
const all = (): Drafts => deviceMemory.json<Drafts>(place()) ?? {}

export function replyDraft(story: number): string { return all()[story]?.text ?? '' }

/** Without a text it goes; those of stories that are over go too. */
export function keepReplyDraft(story: number, text = ''): void {
  const { [story]: _, ...others } = all(), now = Date.now()
  const kept = Object.entries(others).filter(([, { at }]) => now - at < DAY_MS)
  deviceMemory.setJson(place(), { ...Object.fromEntries(kept), ...text.trim() && { [story]: { text, at: now } } })
}
