import { app } from '../app'
import { $$, reducedMotion } from '../dom'
import { faNum } from '../format'
import { element, html, type Markup } from '../markup'
import { S } from '../state'
import { avatarHtml } from './avatar'
import { closeSheet, sheet } from './sheet'
import { toast } from './toast'
import { madeAt, waitingChoices, type WaitingChoice } from '../waiting-choices'
import type { Message, Reaction } from '../../conversation/types'

const loaded = (id: number): Message | undefined => S.messages.find(message => message.id === id)

/** What the server hasn't answered yet; null takes a reaction back. */
const waiting = waitingChoices<string | null>('reactions')

/** The emoji with which the user reacted to a message of the open chat, whether the server knows it or not. */
export function ownReaction(id: number): string | undefined {
  const chosen = waiting.all()[id]
  return chosen ? chosen.value ?? undefined : loaded(id)?.reactions?.find(reaction => reaction.user_id === S.me?.id)?.emoji
}

/** Sets the user's reaction, or takes it back with null. The server's event brings the new list to the screen. */
export function setReaction(id: number, emoji: string | null): void {
  if (!(id > 0) || !S.socket) return
  if (emoji && emoji !== ownReaction(id)) reactBurst(id, emoji)
  const choice = { value: emoji, at: Date.now() }
  waiting.keep(id, choice)
  if (S.socket.connected) tellReaction(id, choice)
  else toast('با وصل شدن اینترنت ثبت می‌شود')
}

function tellReaction(id: number, choice: WaitingChoice<string | null>): void {
  S.socket?.emit('reaction:set', { id, emoji: choice.value, ...madeAt(choice) }, (answer?: { error?: string }) => {
    waiting.done(id, choice)
    if (answer?.error) toast(answer.error === 'forbidden' ? 'واکنش ممکن نیست' : answer.error)
  })
}

/** On each connection: what left on a dying one may never have arrived, and what was chosen without one waits. */
export function repeatReactions(): void { for (const [id, choice] of Object.entries(waiting.all())) tellReaction(Number(id), choice) }

/** The emoji rises out of the bubble. It floats above the thread, because the new reaction redraws the bubble meanwhile. */
export function reactBurst(id: number, emoji: string): void {
  const bubble = document.querySelector(`#msg-${id} .bubble`)
  if (!bubble || reducedMotion()) return
  const { left, top, width, height } = bubble.getBoundingClientRect()
  const burst = element(html`<span class="react-burst" aria-hidden="true" style="left: ${left + width / 2}px; top: ${top + height / 2}px">${emoji}</span>`)
  burst.onanimationend = () => burst.remove()
  setTimeout(() => burst.remove(), 1200)
  document.body.append(burst)
}

/** The pressed emoji's group first, then the largest; equal ones in the order in which they first appeared. */
function groups(reactions: Reaction[], pressed: string): [emoji: string, people: Reaction[]][] {
  const byEmoji = new Map<string, Reaction[]>()
  for (const reaction of reactions) byEmoji.set(reaction.emoji, [...byEmoji.get(reaction.emoji) ?? [], reaction])
  return [...byEmoji].sort(([a, some], [b, others]) => Number(b === pressed) - Number(a === pressed) || others.length - some.length)
}

function personRow({ user_id, display_name }: Reaction): Markup {
  const peer = S.activeChat?.type === 'private' ? S.activeChat : null
  if (user_id === S.me?.id) return html`<div class="row">${avatarHtml({ title: S.me.display_name, avatar: S.me.avatar })}<span class="row-title">شما</span></div>`
  const name = display_name || peer?.title || 'کاربر'
  const person = html`${avatarHtml({ title: name, avatar: peer?.avatar })}<span class="row-title one-line"><bdi>${name}</bdi></span>`
  return user_id > 0 ? html`<button class="row" data-user="${user_id}">${person}</button>` : html`<div class="row">${person}</div>`
}

/** Who reacted to a message. */
export function reactorsSheet(id: number, emoji: string): void {
  const reactions = loaded(id)?.reactions
  if (!reactions?.length) return
  sheet(html`<h2>واکنش‌ها <span class="muted">${faNum(reactions.length)}</span></h2>${groups(reactions, emoji).map(([sign, people]) => html`
    <h3 class="reactors-head"><span>${sign}</span>${faNum(people.length)}</h3><div class="reactors">${people.map(personRow)}</div>`)}`, panel => {
    for (const row of $$('[data-user]', panel)) row.onclick = () => {
      closeSheet()
      void app.openUserProfile(Number(row.dataset.user))
    }
  })
}
