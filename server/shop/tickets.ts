// Questions to support. Each is a conversation between its owner and the staff.
import { accountOf, admin, everybody, onWipe, signedIn, type Account } from '../accounts/accounts'
import { api, control, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, id, idIn, listOf, maybe, telling, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { fileAt } from '../ground/files'
import { push } from '../ground/push'
import { table } from '../ground/state'
import { alertStaff, staffLook } from '../staff/alerts'
import { note, type Deed } from '../staff/log'
import { countsFor } from '../staff/needs'
import { REPEAT_S } from '../staff/repeats'
import { servicesOf } from './services'

/**
 * Keeps support tickets in one stored table and serves them to their owners and to staff. A new
 * ticket goes through `addTicket`, which adds its first message by `say`, the one place where
 * messages are appended, so lists and counts can rely on a last message being there. Routes for a
 * single ticket find it through `ticketIn`, which decides who may see it, and text and pictures
 * pass `checkWords` before they are stored. Repeated requests are recognised by comparing them
 * with the last message, and staff are alerted or their deeds noted along the way.
 */
interface Words {
  author: number
  from_admin: boolean
  body: string
  images: string[]
  created_at: number
}
interface Ticket {
  id: number
  user_id: number
  subject: string
  status: 'open' | 'closed'
  service_id?: number
  messages: Words[]
}

/**
 * `last` is the highest id given out so far. It isn't lowered when tickets are deleted, so an old
 * id can't come to mean another ticket.
 */
const tickets = table('tickets', () => ({ last: 0, list: {} as Record<number, Ticket> }))

// A ticket needs staff while it is open and its owner has had the last word. An answer takes it
// off the count, and the owner's next reply puts it back.
countsFor(
  'tickets',
  () =>
    Object.values(tickets.list).filter(({ status, messages }) => status === 'open' && !messages.at(-1)!.from_admin)
      .length,
)

// When an account is wiped its tickets go with it. `Object.values` makes a new array, so deleting
// during the loop skips nothing.
onWipe.push(({ id: owner }) => {
  for (const ticket of Object.values(tickets.list)) if (ticket.user_id === owner) delete tickets.list[ticket.id]
})

/**
 * The ticket is empty only until `say` runs a few lines below, with nothing awaited in between, so
 * no request can meet one without messages.
 */
export function addTicket(owner: Account, subject: string, body: string, service_id?: number): Ticket {
  const ticket: Ticket = {
    id: ++tickets.last,
    user_id: owner.id,
    subject,
    status: 'open',
    ...(service_id && { service_id }),
    messages: [],
  }
  tickets.list[ticket.id] = ticket
  say(ticket, owner, { body, images: [] })
  return ticket
}

export function say(ticket: Ticket, author: Account, { body, images }: Pick<Words, 'body' | 'images'>): void {
  // Decided by who owns the ticket and not by role, so an admin writing in a ticket of their own
  // counts as its owner.
  const from_admin = author.id !== ticket.user_id
  ticket.messages.push({ author: author.id, from_admin, body, images, created_at: seconds() })
  // The owner is told only of answers from the other side. The text is cut to 120 characters, and
  // a picture without words gets a label instead of an empty line.
  if (from_admin) push(ticket.user_id, { title: 'پشتیبانی', body: body.slice(0, 120) || '🖼 عکس', go: 'support' })
}

/**
 * Compares words, pictures in their order, and age, but not the author, which the callers check
 * themselves. Without a last message nothing is a repeat.
 */
const isRepeat = (last: Words | undefined, { body, images }: Pick<Words, 'body' | 'images'>): boolean =>
  !!last && last.body === body && last.images.join() === images.join() && seconds() - last.created_at < REPEAT_S

interface Listed extends Pick<Ticket, 'id' | 'subject' | 'status'> {
  last_admin: boolean
  last_at: number
  last_body: string
}
function listed(ticket: Ticket): Listed {
  const last = ticket.messages.at(-1)!
  return {
    id: ticket.id,
    subject: ticket.subject,
    status: ticket.status,
    last_admin: last.from_admin,
    last_at: last.created_at,
    last_body: last.body,
  }
}

/**
 * Sorts by the last message, newest first. It sorts in place, so callers hand it a fresh array.
 */
const newest = (list: Ticket[]): Ticket[] =>
  list.sort((one, other) => other.messages.at(-1)!.created_at - one.messages.at(-1)!.created_at)

export function ticketsOf(owner: Account): Listed[] {
  return newest(Object.values(tickets.list).filter(({ user_id }) => user_id === owner.id)).map(listed)
}

/** Its owner and the staff may see it; for everybody else it doesn't exist. */
function ticketIn(c: Asked): { me: Account; ticket: Ticket } {
  const { me } = signedIn(c)
  const ticket = tickets.list[idIn(c)]
  if (!ticket || (ticket.user_id !== me.id && me.role !== 'admin')) throw new Refusal('یافت نشد', 404)
  return { me, ticket }
}

const WORDS = { body: telling('پیام خیلی طولانی است', text(4000)), images: maybe(listOf(text(200, 1), 6)) }

/** Only pictures that the writer has uploaded. */
function checkWords(
  me: Account,
  { body, images = [] }: { body: string; images?: string[] | undefined },
): Pick<Words, 'body' | 'images'> {
  // Either words or a picture is enough. Spaces alone count as no words, and the text is stored
  // trimmed, so a repeat matches whatever spaces surround it.
  if (!body.trim() && !images.length) throw new Refusal('متنِ پیام خالی است')
  // A path without a file has no owner and so fails the same test as somebody else's picture, with
  // the same message.
  if (images.some(path => fileAt(path)?.owner !== me.id)) throw new Refusal('این عکس پیدا نشد')
  return { body: body.trim(), images }
}

api.get('/tickets', c => {
  const { me } = signedIn(c)
  return c.json({ tickets: ticketsOf(me) })
})

api.get('/admin/tickets', c => {
  admin(c)
  return c.json({
    tickets: newest(Object.values(tickets.list)).map(ticket => {
      // A ticket whose account can't be found is still listed, with empty names.
      const { username, display_name } = accountOf(ticket.user_id) ?? { username: '', display_name: '' }
      return { ...listed(ticket), user_id: ticket.user_id, username, display_name }
    }),
  })
})

api.get('/tickets/:id', c => {
  const { ticket } = ticketIn(c)
  const owner = accountOf(ticket.user_id)
  // The service may be gone since the ticket was opened. The answer then simply leaves out the
  // `service` field.
  const service = owner && servicesOf(owner).find(one => one.id === ticket.service_id)
  return c.json({
    ticket: {
      id: ticket.id,
      subject: ticket.subject,
      status: ticket.status,
      ...(service && { service: { label: service.note || service.email, type: service.service_type, gb: service.gb } }),
    },
    messages: ticket.messages.map(({ author, from_admin, body, images, created_at }) => ({
      from_admin,
      name: accountOf(author)?.display_name ?? '',
      body,
      images,
      created_at,
    })),
  })
})

api.post('/tickets', async c => {
  const { me } = signedIn(c)
  // An empty `service_id` counts as none chosen, and anything else must be a valid id.
  const { subject, service_id, ...given } = await bodyOf(c, {
    subject: text(120),
    service_id: maybe(value => (value === '' ? undefined : id(Number(text(20)(value))))),
    ...WORDS,
  })
  if (!subject.trim()) throw new Refusal('موضوع را بنویس')
  const words = checkWords(me, given)
  if (service_id && !servicesOf(me).some(service => service.id === service_id)) throw new Refusal('این سرویس پیدا نشد')
  // Only a ticket that still has just its first message can be a repeat. Nothing is awaited from
  // here until the ticket is stored, so of two equal requests sent at once the second finds the
  // first one's ticket and returns its id.
  const again = Object.values(tickets.list).find(
    ticket =>
      ticket.user_id === me.id &&
      ticket.subject === subject.trim() &&
      ticket.messages.length === 1 &&
      isRepeat(ticket.messages[0], words),
  )
  if (again) return c.json({ id: again.id })
  const ticket = addTicket(me, subject.trim(), words.body, service_id)
  // `addTicket` takes no pictures, so they are put on the first message here. `isRepeat` compares
  // them too, and without this a repeated request with pictures would open a second ticket.
  ticket.messages[0]!.images = words.images
  alertStaff('تیکت جدید', ticket.subject, me.id)
  return c.json({ id: ticket.id })
})

const noteStaff = (c: Asked, { user_id, subject }: Ticket, action: Deed['action'], text: string): void =>
  note(c, action, { user: accountOf(user_id), target: subject, text })

api.post('/tickets/:id/reply', async c => {
  const { me, ticket } = ticketIn(c)
  if (ticket.status === 'closed') throw new Refusal('این تیکت بسته شده است', 409)
  const words = checkWords(me, await bodyOf(c, WORDS))
  const last = ticket.messages.at(-1)
  // A repeat needs the same author as well as the same words. If the other side has written in
  // between, equal words are a new message. A dropped repeat is still answered as done, so the
  // sender sees no error.
  if (last?.author !== me.id || !isRepeat(last, words)) {
    say(ticket, me, words)
    if (ticket.user_id === me.id) alertStaff('پاسخِ تیکت', ticket.subject, me.id)
    else noteStaff(c, ticket, 'admin.ticket_reply', 'از پشتیبانی پاسخ گرفت')
  }
  return done(c)
})

api.post('/tickets/:id/close', async c => {
  const { me, ticket } = ticketIn(c)
  // `seen` is how many messages the closer has read. With 3 messages and `seen` 2 the third is
  // checked, and it blocks closing if somebody else wrote it. Left out, it is Infinity, the slice
  // is empty and nothing blocks.
  const { seen = Infinity } = await bodyOf(c, { seen: maybe(whole()) })
  if (ticket.status === 'open' && ticket.messages.slice(seen).some(({ author }) => author !== me.id))
    throw new Refusal('پیامِ تازه‌ای رسید — اول آن را ببین', 409)
  // Must run before the status changes below, because it tests for an open ticket. Staff closing
  // it is noted once, and a second tap finds it closed and adds no further note.
  if (ticket.status === 'open' && ticket.user_id !== me.id) noteStaff(c, ticket, 'admin.ticket_close', 'تیکتش بسته شد')
  else staffLook(ticket.user_id, me.id)
  ticket.status = 'closed'
  return done(c)
})

/** Plays the staff's answer. */
control.post('/tickets/answer', async c => {
  const { ticket_id, body } = await bodyOf(c, { ticket_id: id, body: text(4000, 1) })
  const ticket = tickets.list[ticket_id]
  // The first admin found is used as the author. `say` marks the message as coming from staff
  // because that id differs from the owner's.
  const staff = everybody().find(({ role }) => role === 'admin')
  if (!ticket || !staff) throw new Refusal('یافت نشد', 404)
  say(ticket, staff, { body, images: [] })
  return done(c)
})
