// Coming into groups and channels, and being taken out of them.
import { accountOf, signedIn, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, id, idIn, oneOf } from '../ground/checks'
import { seconds } from '../ground/clock'
import { addMember, allChats, byPublicName, chatOf, dropMember, membersOf, type Chat, type Role } from './chats'
import { managedChat } from './groups'
import { threadOf } from './message-records'
import { dropPushes } from './message-push'
import { tellPresence } from '../accounts/presence'
import { blocks, cardOf } from '../accounts/privacy'
import { knows, tooOften } from '../accounts/strangers'
import { isPlain } from '../ground/plain'
import { onlineNow, tell } from '../ground/realtime'
import { serviceLine } from './service-lines'
import { amount } from '../ground/settings'
import { note } from '../staff/log'

function needRoom(chat: Chat): void {
  const most = amount('group_max_members')
  if (chat.type === 'group' && membersOf(chat).length >= most)
    throw new Refusal(`گروه پر است — حداکثر ${most.toLocaleString('fa')} عضو`, 409)
}

/** Takes somebody in, with the line that tells it. A channel speaks for itself and names no subscriber. */
function welcome(chat: Chat, who: Account, by?: Account): void {
  needRoom(chat)
  addMember(chat, who.id)
  if (chat.type === 'group') serviceLine(chat, by ?? who, by ? { k: 'add', whom: who } : { k: 'join' })
  if (by) tell(who.id, 'chat:added', { title: chat.title, type: chat.type })
  // The others may never have been told that the newcomer is online.
  if (chat.type === 'group' && onlineNow().includes(who.id)) tellPresence(who.id, true)
}

/** What somebody sees of a chat before they come in. */
function preview(chat: Chat, me: Account): object {
  const { id, type, title, avatar, description, username, join_mode } = chat
  return {
    id,
    type,
    title,
    avatar,
    description,
    username,
    join_mode,
    member_count: membersOf(chat).length,
    joined: !!chat.members[me.id],
    banned: chat.removed.includes(me.id),
  }
}

function join(chat: Chat, me: Account): { chat_id: number; requested?: true } {
  if (chat.members[me.id]) return { chat_id: chat.id }
  if (chat.removed.includes(me.id))
    throw new Refusal('مدیرِ این گفتگو شما را حذف کرده — فقط خودش می‌تواند دوباره اضافه‌تان کند', 403)
  if (chat.join_mode === 'request') {
    if (!chat.requests.includes(me.id)) chat.requests.push(me.id)
    return { chat_id: chat.id, requested: true }
  }
  welcome(chat, me)
  // Their other devices read the list anew: no line of a channel would tell them.
  tell(me.id, 'chat:read:self', { chat_id: chat.id })
  return { chat_id: chat.id }
}

/** Public ones, and the group in which a channel's people talk. */
function isOpenTo(chat: Chat, me: Account): boolean {
  return (
    chat.is_public || allChats().some(channel => channel.discussion_chat_id === chat.id && !!channel.members[me.id])
  )
}

api.post('/chats/:id/join', c => {
  const { me } = signedIn(c)
  const chat = chatOf(idIn(c))
  if (!chat || (!chat.members[me.id] && !isOpenTo(chat, me))) throw new Refusal('گفتگو پیدا نشد', 404)
  return c.json(join(chat, me))
})

api.get('/chats/username/:name', c => {
  const { me } = signedIn(c)
  const chat = byPublicName(c.req.param('name'))
  if (!chat) throw new Refusal('گفتگو پیدا نشد', 404)
  return c.json({ chat: preview(chat, me) })
})

function invited(code: string): Chat {
  const chat = allChats().find(chat => !!chat.invite_code && chat.invite_code === code)
  if (!chat) throw new Refusal('این لینکِ دعوت دیگر کار نمی‌کند', 404)
  return chat
}
api.get('/invite/:code', c => c.json({ chat: preview(invited(c.req.param('code')), signedIn(c).me) }))
api.post('/invite/:code/join', c => c.json(join(invited(c.req.param('code')), signedIn(c).me)))

const MOST_CHATS = 20
const HOUR_MS = 3_600_000

/** Nobody is brought back by a stranger after they have left, nor into one chat after another. */
function needWelcome(chat: Chat, person: Account, by: Account): void {
  if (knows(person.id, by)) return
  const hasLeft = !!chat.gone?.[person.id] && !chat.removed.includes(person.id)
  if ((!isPlain && hasLeft) || tooOften(`add ${by.id} ${person.id}`, MOST_CHATS, HOUR_MS))
    throw new Refusal('این کاربر را نمی‌توانی اضافه کنی', 403)
}

api.post('/chats/:id/members', async c => {
  const { me, chat } = managedChat(c)
  const person = accountOf((await bodyOf(c, { user_id: id })).user_id)
  if (!person) throw new Refusal('این کاربر پیدا نشد', 404)
  if (blocks(person.id, me.id)) throw new Refusal('این کاربر را نمی‌توانی اضافه کنی', 403)
  if (!chat.members[person.id]) {
    needWelcome(chat, person, me)
    welcome(chat, person, me)
  }
  return done(c)
})

/** A member whom the asker may give another role or take out: the owner anybody else, an admin only plain members. */
function inferior(c: Asked): { me: Account; chat: Chat; person: Account } {
  const { me, chat } = managedChat(c)
  const person = accountOf(idIn(c, 'user'))
  const role = person && chat.members[person.id]?.role
  if (!role) throw new Refusal('این کاربر عضوِ گفتگو نیست', 404)
  if (role === 'owner' || (role === 'admin' && chat.members[me.id]!.role !== 'owner'))
    throw new Refusal('اجازهٔ این کار را نداری', 403)
  return { me, chat, person }
}

export function giveRole(chat: Chat, to: number, role: Role): void {
  chat.members[to]!.role = role
  // Their field for writing comes or goes.
  tell(to, 'chat:updated', { chat_id: chat.id, my_role: role })
}

api.patch('/chats/:id/members/:user', async c => {
  const { me, chat, person } = inferior(c)
  const { role } = await bodyOf(c, { role: oneOf('admin', 'member') })
  if (chat.members[me.id]!.role !== 'owner') throw new Refusal('فقط سازندهٔ گفتگو مدیر تعیین می‌کند', 403)
  giveRole(chat, person.id, role)
  return done(c)
})

api.delete('/chats/:id/members/:user', c => {
  // Asked for again, because the answer got lost.
  if (managedChat(c).chat.removed.includes(idIn(c, 'user'))) return done(c)
  const { me, chat, person } = inferior(c)
  dropMember(chat, person.id)
  chat.removed.push(person.id)
  note(c, 'chat.member_removed', {
    user: me,
    target: person.username,
    text: `${person.display_name} را از «${chat.title}» حذف کرد`,
  })
  if (chat.type === 'group') serviceLine(chat, me, { k: 'remove', whom: person })
  tell(person.id, 'chat:removed', { chat_id: chat.id, reason: 'removed' })
  dropPushes(person.id, chat.id)
  return done(c)
})

api.get('/chats/:id/requests', c => {
  const { me, chat } = managedChat(c)
  return c.json({ requests: chat.requests.flatMap(id => accountOf(id) ?? []).map(person => cardOf(me.id, person)) })
})

api.post('/chats/:id/requests/:user', async c => {
  const { chat } = managedChat(c)
  const person = accountOf(idIn(c, 'user'))
  const { approve } = await bodyOf(c, { approve: flag })
  // Asked for again, because the answer got lost.
  const waits = !!person && chat.requests.includes(person.id)
  if (person && !waits && approve === !!chat.members[person.id]) return done(c)
  if (!person || !waits) throw new Refusal('این درخواست دیگر نیست', 404)
  // A full group keeps the request for later.
  if (approve) {
    welcome(chat, person)
    tell(person.id, 'chat:added', { title: chat.title, type: chat.type })
  }
  chat.requests = chat.requests.filter(id => id !== person.id)
  return done(c)
})

api.get('/chats/:id/stats', c => {
  const { chat } = managedChat(c)
  const weekAgo = seconds() - 7 * 86_400
  const recent = threadOf(chat.id).filter(message => message.created_at >= weekAgo && message.type !== 'service')
  const counts = new Map<number, number>()
  for (const { sender_id } of recent) counts.set(sender_id, (counts.get(sender_id) ?? 0) + 1)
  return c.json({
    members: membersOf(chat).length,
    joined_7d: Object.values(chat.members).filter(member => member.joined >= weekAgo * 1000).length,
    messages_7d: recent.length,
    pending_requests: chat.requests.length,
    top_senders: [...counts]
      .sort(([, a], [, b]) => b - a)
      .slice(0, 5)
      .map(([id, n]) => ({ display_name: accountOf(id)?.display_name ?? '', n })),
  })
})
