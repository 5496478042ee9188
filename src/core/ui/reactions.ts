import { reducedMotion } from '../dom'
import { element, html } from '../markup'
import { S } from '../state'
import { waitingChoices } from '../waiting-choices'
import type { Message, Reaction } from '../../conversation/types'

/** What the server hasn't answered yet; null takes a reaction back. */
const waiting = waitingChoices<string | null>('reactions', 'reaction:set', (id, emoji) => ({ id, emoji }))

/** What everybody has left on a message. The user's own choice counts at once, whether the server knows it or not. */
export function reactionsOf({ id, reactions = [] }: Pick<Message, 'id' | 'reactions'>): Reaction[] {
  const chosen = waiting.of(id)
  const me = S.me?.id ?? 0
  if (!chosen) return reactions
  const others = reactions.filter(({ user_id }) => user_id !== me)
  return chosen.value ? [...others, { emoji: chosen.value, user_id: me }] : others
}

/** The emoji with which the user reacted to a message of the open chat. */
export function ownReaction(id: number): string | undefined {
  return reactionsOf(S.messages.find(message => message.id === id) ?? { id }).find(
    ({ user_id }) => user_id === S.me?.id,
  )?.emoji
}

/** Sets the user's reaction, or takes it back with null. */
export function setReaction(id: number, emoji: string | null): void {
  if (!(id > 0) || !S.socket) return
  if (emoji && emoji !== ownReaction(id)) reactBurst(id, emoji)
  waiting.choose(id, emoji)
}

/** The emoji rises out of the bubble. It floats above the thread, because the new reaction redraws the bubble meanwhile. */
function reactBurst(id: number, emoji: string): void {
  const bubble = document.querySelector(`#msg-${id} .bubble`)
  if (!bubble || reducedMotion()) return
  const { left, top, width, height } = bubble.getBoundingClientRect()
  const burst = element(html`
    <span class="react-burst" aria-hidden="true" style="left: ${left + width / 2}px; top: ${top + height / 2}px">
      ${emoji}
    </span>
  `)
  burst.onanimationend = () => burst.remove()
  setTimeout(() => burst.remove(), 1200)
  document.body.append(burst)
}
