// What people ask about a message, and what they put aside.
import { accountOf, signedIn } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, idIn, maybe } from '../ground/checks'
import { askedChat, chatOf, membersOf, othersIn, peerIn, sees } from './chats'
import { findMessage } from './message-changes'
import { messageOf, onErase } from './message-records'
import { viewFor, viewsOf } from './message-view'
import { personFor } from '../accounts/people'
import { declareSettings, json } from '../ground/settings'
import { table } from '../ground/state'

api.get('/chats/:id/views', c => {
  const { chat } = askedChat(c)
  const messages = (c.req.query('ids') ?? '')
    .split(',')
    .slice(0, 80)
    .flatMap(number => messageOf(Number(number)) ?? [])
  return c.json({
    views: Object.fromEntries(
      messages.filter(message => message.chat_id === chat.id).map(message => [message.id, viewsOf(chat, message)]),
    ),
  })
})

api.get('/messages/:id/readers', c => {
  const { me, chat, message } = findMessage(signedIn(c).me, idIn(c))
  if (message.sender_id !== me.id || chat.type !== 'group') throw new Refusal('فقط فرستندهٔ پیام می‌بیند', 403)
  if (membersOf(chat).length > 100) return c.json({ readers: [], too_many: true })
  const readers = othersIn(chat, me.id).filter(
    id => chat.members[id]!.read >= message.id && sees(chat.members[id]!, id, message),
  )
  return c.json({
    readers: readers.flatMap(id => accountOf(id) ?? []).map(person => personFor(me.id, person)),
    too_many: false,
  })
})

/** By person, the newest first. */
const stars = table('stars', (): Record<number, number[]> => ({}))

onErase.push(ids => {
  for (const [owner, list] of Object.entries(stars)) stars[Number(owner)] = list.filter(id => !ids.has(id))
})

api.post('/messages/:id/star', async c => {
  const { me } = signedIn(c)
  const message = idIn(c)
  const { starred = true } = await bodyOf(c, { starred: maybe(flag) })
  if (starred && findMessage(me, message).chat.secret) throw new Refusal('پیامِ چتِ مخفی ستاره‌دار نمی‌شود')
  const others = (stars[me.id] ?? []).filter(id => id !== message)
  stars[me.id] = starred ? [message, ...others] : others
  return done(c)
})

api.get('/starred', c => {
  const { me } = signedIn(c)
  return c.json({
    starred: (stars[me.id] ?? []).flatMap(id => {
      const message = messageOf(id)
      const chat = chatOf(message?.chat_id ?? 0)
      const mine = chat?.members[me.id]
      if (!message || !chat || !mine || !sees(mine, me.id, message)) return []
      return { ...viewFor(chat, me.id)(message), chat_title: peerIn(chat, me.id)?.display_name ?? chat.title }
    }),
  })
})

interface Preview {
  site: string
  title: string
  description: string
}
// Other sites can't be read from here: what they would say is a setting.
declareSettings({ link_previews: '{}' })

api.get('/link-preview', c => {
  const { message } = findMessage(signedIn(c).me, Number(c.req.query('message_id')))
  const url = c.req.query('url') ?? ''
  // Only for a link that the message really has, or the server could be made to call any address.
  const known = !message.enc && message.text.includes(url) ? json<Record<string, Preview>>('link_previews', {}) : {}
  return c.json({ preview: Object.hasOwn(known, url) ? known[url] : null })
})
