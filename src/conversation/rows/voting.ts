// A vote is the user's whole choice in a poll, so it may be sent until the server has it: it counts once. Until then it is kept on the device.
import type { Message } from '../types'
import { app } from '../../core/app'
import { deviceMemory } from '../../core/device'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

const DOUBLE_TAP_MS = 500

/** By message. */
type Waiting = Record<number, number[]>
const place = (): string => `votes:${S.me?.id ?? 0}`
const waiting = (): Waiting => deviceMemory.json<Waiting>(place()) ?? {}

function keep(id: number, votes?: number[]): void {
  const { [id]: _, ...others } = waiting(), all = votes ? { ...others, [id]: votes } : others
  if (Object.keys(all).length) deviceMemory.setJson(place(), all)
  else deviceMemory.del(place())
}

/** What the user has chosen in a poll, whether the server knows it or not. */
export function chosenIn({ id, poll }: Message): number[] { return waiting()[id] ?? poll?.my_votes ?? [] }

interface Choice { votes: number[]; option?: number; at: number; saved?: true }
/** The latest of each poll, by message. */
const choices = new Map<number, Choice>()

export function vote(message: Message, option: number): void {
  const { id, poll } = message
  if (!poll || id <= 0) return
  const last = choices.get(id), at = performance.now()
  if (last?.option === option && at - last.at < DOUBLE_TAP_MS) return
  const mine = chosenIn(message), others = poll.multiple ? mine.filter(chosen => chosen !== option) : []
  const choice: Choice = { votes: mine.includes(option) ? others : [...others, option], option, at }
  choices.set(id, choice)
  keep(id, choice.votes)
  app.rerenderMsg(message)
  if (!S.socket?.connected) toast('با وصل شدن اینترنت ثبت می‌شود')
  void deliver(id, choice)
}

/** Votes that an earlier page has left here. */
export function sendWaitingVotes(): void {
  for (const [key, votes] of Object.entries(waiting())) {
    const id = Number(key), known = choices.get(id), choice: Choice = { votes, at: 0 }
    // One that still tries goes on by itself.
    if (known && !known.saved) continue
    choices.set(id, choice)
    void deliver(id, choice)
  }
}

/** Ends with the server's word, or when a newer choice takes its place. */
async function deliver(id: number, choice: Choice): Promise<void> {
  while (S.socket && choices.get(id) === choice) {
    const { error } = await app.emitAck('poll:vote', { message_id: id, option_ids: choice.votes })
    if (error === 'offline') continue
    choice.saved = true
    if (choices.get(id) === choice) keep(id)
    if (!error) return
    toast(error)
    const message = S.messages.find(shown => shown.id === id)
    if (message) app.rerenderMsg(message)
    return
  }
}
