import { $ } from '../../core/dom'
import { S } from '../../core/state'
import { isVoiceHeard } from './note-memory'

/** How each drawn player starts. It answers false when it has nothing to play yet. */
export const startOf = new WeakMap<HTMLElement, () => boolean>()

/** Plays the next note that somebody else sent and that wasn't heard yet; false when there is none. */
export function playNextNote(id: number): boolean {
  const at = S.messages.findIndex(message => message.id === id)
  if (at < 0) return false
  for (const message of S.messages.slice(at + 1)) {
    if (
      (message.type !== 'voice' && message.type !== 'videonote') ||
      message.sender_id === S.me?.id ||
      isVoiceHeard(message.id)
    )
      continue
    const box = $(`#msg-${message.id} :is(.voice, .vnote)`)
    if (box && startOf.get(box)?.()) return true
  }
  return false
}
