// A vote is the user's whole choice in a poll, so it may arrive more than once: it counts once.
import type { Message } from '../types'
import { safeNum } from '../../core/safe'
import { isHasty } from '../../core/ui/double-taps'
import { waitingChoices } from '../../core/waiting-choices'

const votes = waitingChoices<number[]>('votes', 'poll:vote', (message_id, option_ids) => ({ message_id, option_ids }))

/** What the user has chosen in a poll, whether the server knows it or not. */
export function chosenIn({ id, poll }: Message): number[] {
  return votes.of(id)?.value ?? poll?.my_votes ?? []
}

/** The votes as they stand with the user's own, which the server may not have yet: for each option, and how many people. */
export function countedIn(message: Message): { votes: number[]; voters: number } {
  const { options = [], my_votes, total_voters } = message.poll ?? {}
  const known = my_votes ?? []
  const mine = chosenIn(message)
  return {
    votes: options.map(({ id, votes }) => safeNum(votes) + Number(mine.includes(id)) - Number(known.includes(id))),
    voters: safeNum(total_voters) + Number(mine.length > 0) - Number(known.length > 0),
  }
}

let last = { id: 0, option: 0, at: -Infinity }

export function vote(message: Message, option: number): void {
  const { id, poll } = message
  if (!poll || id <= 0) return
  if (last.id === id && last.option === option && isHasty(last.at)) return
  last = { id, option, at: performance.now() }
  const mine = chosenIn(message)
  const others = poll.multiple ? mine.filter(chosen => chosen !== option) : []
  votes.choose(id, mine.includes(option) ? others : [...others, option])
}
