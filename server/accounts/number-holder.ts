// Whom a phone number stands for. Everybody writes their own into their profile and nobody proves it, so one person is believed.
import { everybody, type Account } from './accounts'
import { seconds } from '../ground/clock'

/** By then operators sell a number anew, and every login of this person has ended too. */
const LEFT_AFTER = 180 * 86_400

const hasLeft = ({ banned, last_seen }: Account): boolean => !!banned || last_seen < seconds() - LEFT_AFTER
const heldSince = ({ phone_since, created_at }: Account): number => phone_since ?? created_at

/**
 * Whoever has held a number longest comes last, and is the one who is believed. It passes on when they write another one into
 * their profile, when staff close or ban their account, or when they haven't been here for half a year.
 */
export function byBelief(people: Account[]): Account[] {
  return people.sort(
    (one, other) =>
      Number(hasLeft(other)) - Number(hasLeft(one)) || heldSince(other) - heldSince(one) || other.id - one.id,
  )
}

export function holderOf(phone: string): Account | undefined {
  return byBelief(everybody().filter(person => person.phone === phone)).at(-1)
}
/** For everybody else it is as if they had written none. */
export function holdsNumber(person: Account): boolean {
  return holderOf(person.phone) === person
}
