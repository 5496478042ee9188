// The contacts as their owner sees them, and the ways in which an address book gets here.
import { randomBytes } from 'node:crypto'
import type { Contact } from '../../src/chats/types'
import { signedIn } from './accounts'
import { api, Refusal, type Asked } from '../ground/api'
import { bodyOf, fields, listOf, text, type Check } from '../ground/checks'
import { addContacts, bookOf, peopleByNumber, type Entry } from './contact-book'
import { cardOf } from './privacy'
import { readCards } from './vcards'
import { table } from '../ground/state'

/** The personal addresses to which phones send their address books: whose they are, by their key. */
const addresses = table('contact_addresses', (): Record<string, number> => ({}))

function contactOf(owner: number, { name, number }: Entry, people = peopleByNumber(owner)): Contact {
  const person = people.get(number)
  return { name, ...(person && { user: cardOf(owner, person) }) }
}

export function contactsOf(owner: number): Contact[] {
  const people = peopleByNumber(owner)
  return bookOf(owner)
    .filter(({ number }) => people.get(number)?.id !== owner)
    .map(entry => contactOf(owner, entry, people))
}

/** Cuts overlong texts instead of refusing them: one odd entry must not cost the others. */
const cut =
  (most: number): Check<string> =>
  value =>
    text(10_000)(value).slice(0, most)
const entry = { name: cut(200), phone: cut(60) }

api.get('/contacts', c => c.json({ contacts: contactsOf(signedIn(c).me.id) }))

api.post('/contacts', async c => {
  const { me } = signedIn(c)
  const { last } = addContacts(me.id, [await bodyOf(c, entry)])
  if (!last) throw new Refusal('شمارهٔ موبایل درست نیست')
  return c.json({ contact: contactOf(me.id, last) })
})

api.post('/contacts/sync', async c => {
  const { me } = signedIn(c)
  const { taken } = addContacts(me.id, (await bodyOf(c, { contacts: listOf(fields(entry), 2000) })).contacts)
  return c.json({ synced: taken, contacts: contactsOf(me.id) })
})

// An iPhone hands over its address book as a vCard file: picked in the app, or sent by a shortcut to a personal address.

api.get('/contacts/sync-key', c => {
  const { me } = signedIn(c)
  const key = Object.keys(addresses).find(key => addresses[key] === me.id) ?? randomBytes(18).toString('base64url')
  addresses[key] = me.id
  return c.json({ key })
})

async function takeCards(owner: number, c: Asked): Promise<Response> {
  const given = c.req.raw.body ? await readCards(c.req.raw.body) : []
  if (!given.length) throw new Refusal('در این فایل مخاطبی با شماره پیدا نشد')
  const { taken } = addContacts(owner, given)
  return c.json({ synced: taken, matched: contactsOf(owner).filter(contact => contact.user).length })
}

api.post('/contacts/vcf', async c => takeCards(signedIn(c).me.id, c))
api.post('/contacts/vcf/:key', async c => {
  const key = c.req.param('key')
  const owner = Object.hasOwn(addresses, key) && addresses[key]
  if (!owner) throw new Refusal('این نشانی دیگر کار نمی‌کند', 404)
  return takeCards(owner, c)
})
