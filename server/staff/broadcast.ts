// A notification from staff to many people, or a post in the official channel.
import { admin, everybody, onSignUp, type Account } from '../accounts/accounts'
import { addMember, chatOf, membersOf, newChat, type Chat } from '../chats/chats'
import { post } from '../chats/message-send'
import { api } from '../ground/api'
import { bodyOf, flag, maybe, oneOf, text } from '../ground/checks'
import { seconds } from '../ground/clock'
import { canWake, push } from '../ground/push'
import { amount, change, setting } from '../ground/settings'
import { table } from '../ground/state'
import { once, repeatKey } from '../shop/purchases'
import { connects, servicesOf } from '../shop/services'
import { note } from './log'

/**
 * Sends a message either as a push to those of an audience who can be reached, or as a post in one
 * channel for everybody. The audience is worked out first, and a dry run stops there with a count.
 * A real run goes through `once`, so a repeated key sends nothing twice, and it leaves a line in
 * the history and in the log. The channel's id lives in the settings, where later posts and the
 * sign-up hook find it.
 */
interface Past {
  by: number
  title: string
  body: string
  audience: string
  channel: boolean
  sent: number
  targeted: number
  created_at: number
}
export const broadcasts = table('broadcasts', () => ({ list: [] as Past[] }))

const owns = (person: Account): boolean => servicesOf(person).some(connects)
const AUDIENCES = {
  all: () => true,
  active: owns,
  inactive: (person: Account) => !owns(person),
  // Tests and free services don't count as bought. Somebody with just a test is therefore in
  // `never`, and in `active` too if that test connects.
  never: (person: Account) => !servicesOf(person).some(({ is_test, price }) => !is_test && price > 0),
}
type Audience = keyof typeof AUDIENCES
const hears = ({ id }: Account): boolean => canWake(id)
const people = (audience: Audience): Account[] => everybody().filter(AUDIENCES[audience])

api.get('/admin/broadcast/audiences', c => {
  admin(c)
  return c.json({
    reachable: everybody().filter(hears).length,
    counts: Object.fromEntries(Object.keys(AUDIENCES).map(audience => [audience, people(audience as Audience).length])),
    history: broadcasts.list.toReversed().slice(0, 20),
  })
})

/** The first post opens it, with everybody in it; whoever comes later is in it from the start. */
function officialChannel(me: Account): Chat {
  const known = chatOf(amount('official_channel_id'))
  if (known) return known
  const made = newChat(
    'channel',
    Object.fromEntries(everybody().map(({ id }) => [id, id === me.id ? ('owner' as const) : ('member' as const)])),
    { title: setting('app_name') },
  )
  // Without the stored id the next post would open a second channel, and newcomers would be added
  // to none.
  change({ official_channel_id: String(made.id) })
  return made
}
onSignUp.push(({ id }) => {
  const known = chatOf(amount('official_channel_id'))
  if (known) addMember(known, id)
})

api.post('/admin/broadcast', async c => {
  const me = admin(c)
  const {
    title = '',
    body,
    audience,
    channel = false,
    dry,
    key,
  } = await bodyOf(c, {
    title: maybe(text(100)),
    body: text(400, 1),
    audience: oneOf('all', 'active', 'inactive', 'never'),
    channel: maybe(flag),
    important: maybe(flag),
    dry: maybe(flag),
    key: repeatKey,
  })
  const whom = people(audience)
  // This leaves before `once`, so a dry run doesn't use up the key: the real request may carry the
  // same one.
  if (dry) return c.json({ would_send: whom.filter(hears).length })
  return c.json(
    await once(me, `broadcast:${key}`, () => {
      let sent = 0
      let targeted = whom.length
      if (channel) {
        const official = officialChannel(me)
        post({ chat_id: official.id, sender_id: me.id, type: 'text', text: body })
        // The audience doesn't narrow a channel post; both numbers are then the count of members.
        sent = targeted = membersOf(official).length
      } else {
        // `targeted` keeps the size of the whole audience, `sent` counts those who can be woken:
        // two people of whom one can be reached give 2 and 1.
        for (const person of whom.filter(hears)) {
          push(person.id, { title: title || '📢 اطلاعیه', body, go: 'home' }, true)
          sent++
        }
      }
      broadcasts.list.push({ by: me.id, title, body, audience, channel, sent, targeted, created_at: seconds() })
      note(c, 'admin.broadcast', { target: `${audience}:${sent}` })
      return { sent, targeted }
    }),
  )
})
