// Address books. Of a number only a keyed hash is kept, so what this server holds is no list of phone numbers.
import { createHmac, randomBytes } from 'node:crypto'
import { foldDigits } from '../../src/core/text'
import { everybody, type Account } from './accounts'
import { byBelief, holdsNumber } from './number-holder'
import { privacy } from './privacy-choices'
import { Refusal } from '../ground/api'
import { table } from '../ground/state'

export interface Entry {
  name: string
  number: string
}

const contacts = table('contacts', () => ({
  secret: randomBytes(32).toString('hex'),
  /** By owner; one entry a number. */
  books: {} as Record<number, Entry[]>,
}))

/** "+" and digits, out of what somebody typed: "0912…", "912…", "+98 912…", "98 0912…" and "0098912…" are one number. */
export function phoneNumber(typed: string): string {
  // A number copied from elsewhere brings along signs that nobody sees.
  return foldDigits(typed)
    .replace(/[\s\p{P}\p{Cf}]/gu, '')
    .replace(/^00/, '+')
    .replace(/^(?:\+?98)?0?(?=9\d{9}$)/, '+98')
}

/** The same for whatever else stands in address books. */
function plainNumber(phone: string): string {
  const number = phoneNumber(foldDigits(phone).replace(/[^\d+]/g, '')).replace(/^0/, '+98')
  return number.startsWith('+') ? number : `+${number}`
}

const hashOf = (phone: string): string =>
  createHmac('sha256', contacts.secret).update(plainNumber(phone)).digest('base64')

/** Whoever shows their number to nobody stands in no address book, and nobody finds them there. */
const hidesNumber = ({ id }: Account): boolean => privacy.choices[id]?.phone_visibility === 'nobody'

/** Tells of each owner whether they have a person in their address book. */
export function inBooks(person: Account): (owner: number) => boolean {
  const number = hashOf(person.phone)
  let isTheirs: boolean | undefined
  return owner =>
    !!contacts.books[owner]?.some(entry => entry.number === number) &&
    (isTheirs ??= !hidesNumber(person) && holdsNumber(person))
}
export function hasContact(owner: number, person: Account): boolean {
  return inBooks(person)(owner)
}

/** Whom an address book leads to, its owner among them. */
export function peopleByNumber(owner: number): Map<string, Account> {
  const people = new Map(byBelief(everybody()).map(person => [hashOf(person.phone), person]))
  for (const [number, person] of people) if (person.id !== owner && hidesNumber(person)) people.delete(number)
  return people
}

export function bookOf(owner: number): Entry[] {
  return contacts.books[owner] ?? []
}

export const MOST_CONTACTS = 10_000

/** Takes contacts into a book; a number that is there already gets the new name. Gives the last one taken. */
export function addContacts(owner: number, given: { name: string; phone: string }[]): { taken: number; last?: Entry } {
  const book = new Map((contacts.books[owner] ?? []).map(entry => [entry.number, entry]))
  let taken = 0
  let last: Entry | undefined
  for (const { name, phone } of given) {
    // Half a number, or a short one for information: nobody could have an account with it.
    if (!/^\+\d{7,18}$/.test(plainNumber(phone))) continue
    last = { name: name.trim(), number: hashOf(phone) }
    if (!book.has(last.number) && book.size >= MOST_CONTACTS) throw new Refusal('دفترچهٔ مخاطبین پر است')
    book.set(last.number, last)
    taken++
  }
  contacts.books[owner] = [...book.values()]
  return { taken, last }
}
