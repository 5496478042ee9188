// A vote is the user's whole choice in a poll, so it may be sent until the server has it: it counts once.
import type { Message } from '../types'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

const DOUBLE_TAP_MS = 500

interface Choice { votes: number[]; option: number; at: number; saved?: true }
/** The latest of each poll, by message. Until it is saved, a next tap builds on it. */
const choices = new Map<number, Choice>()

export function vote({ id, poll }: Message, option: number): void {
  if (!poll || id <= 0) return
  const last = choices.get(id), at = performance.now()
  if (last?.option === option && at - last.at < DOUBLE_TAP_MS) return
  const mine = last && !last.saved ? last.votes : poll.my_votes ?? []
  const others = poll.multiple ? mine.filter(chosen => chosen !== option) : []
  const choice: Choice = { votes: mine.includes(option) ? others : [...others, option], option, at }
  choices.set(id, choice)
  if (!S.socket?.connected) toast('با وصل شدن اینترنت ثبت می‌شود')
  void deliver(id, choice)
}

/** Ends with the server's word, or when a newer choice takes its place. */
async function deliver(id: number, choice: Choice): Promise<void> {
  while (S.socket && choices.get(id) === choice) {
    const { error } = await app.emitAck('poll:vote', { message_id: id, option_ids: choice.votes })
    if (error === 'offline') continue
    choice.saved = true
    if (error) toast(error)
    return
  }
}
