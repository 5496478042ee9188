// A vote is the user's whole choice in a poll, so it may be sent until the server has it: it counts once. Until then it is kept on the device.
import type { Message } from '../types'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { madeAt, waitingChoices, type WaitingChoice } from '../../core/waiting-choices'

const DOUBLE_TAP_MS = 500

const waiting = waitingChoices<number[]>('votes')

/** What the user has chosen in a poll, whether the server knows it or not. */
export function chosenIn({ id, poll }: Message): number[] {
  return waiting.all()[id]?.value ?? poll?.my_votes ?? []
}

/** What this page is delivering, by message; `saved` once the server has it. */
const choices = new Map<number, WaitingChoice<number[]> & { saved?: true }>()
let last = { id: 0, option: 0, at: -Infinity }

export function vote(message: Message, option: number): void {
  const { id, poll } = message
  if (!poll || id <= 0) return
  const at = performance.now()
  if (last.id === id && last.option === option && at - last.at < DOUBLE_TAP_MS) return
  last = { id, option, at }
  const mine = chosenIn(message)
  const others = poll.multiple ? mine.filter(chosen => chosen !== option) : []
  const choice = { value: mine.includes(option) ? others : [...others, option], at: Date.now() }
  waiting.keep(id, choice)
  app.rerenderMsg(message)
  if (!S.socket?.connected) toast('با وصل شدن اینترنت ثبت می‌شود')
  void deliver(id, choice)
}

/** Votes that an earlier page has left here. */
export function sendWaitingVotes(): void {
  for (const [key, choice] of Object.entries(waiting.all())) {
    const id = Number(key)
    const known = choices.get(id)
    // One that still tries goes on by itself.
    if (!known || known.saved) void deliver(id, choice)
  }
}

/** Ends with the server's word, or when a newer choice takes its place. */
async function deliver(id: number, choice: WaitingChoice<number[]> & { saved?: true }): Promise<void> {
  choices.set(id, choice)
  while (S.socket && choices.get(id) === choice) {
    const { error } = await app.emitAck('poll:vote', { message_id: id, option_ids: choice.value, ...madeAt(choice) })
    if (error === 'offline') continue
    choice.saved = true
    if (choices.get(id) === choice) waiting.done(id, choice)
    if (error) toast(error)
    // A newer choice from another device may stand against this one.
    const message = S.messages.find(shown => shown.id === id)
    if (message) app.rerenderMsg(message)
    return
  }
}
