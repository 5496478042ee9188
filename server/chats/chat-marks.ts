// What people do with a chat in their own list, and how they leave it.
import { onClose, type Account } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, maybe, whole, type Check } from '../ground/checks'
import { later, now, seconds } from '../ground/clock'
import {
  allChats,
  askedChat,
  chatsOf,
  dropMember,
  FOREVER,
  forgetChat,
  manages,
  membersOf,
  othersIn,
  peerIn,
  type Chat,
} from './chats'
import { giveRole } from './members'
import { dropPushes } from './message-push'
import { eraseMessages, newestId, threadOf } from './message-records'
import { dropFiles } from '../ground/files'
import { blocks } from '../accounts/privacy'
import { isPlain } from '../ground/plain'
import { tell } from '../ground/realtime'
import { serviceLine } from './service-lines'
import { amount } from '../ground/settings'
import { note } from '../staff/log'

/**
 * 'forever' becomes FOREVER, and a number from 0 up loses its fraction, so 1700.9 is kept as 1700.
 * Whatever is neither goes to whole(), which decides about it.
 */
const until: Check<number> = value =>
  value === 'forever' ? FOREVER : typeof value === 'number' && value >= 0 ? Math.floor(value) : whole()(value)

/** All devices of one's own show it. */
const tellMark = ({ me, chat }: { me: Account; chat: Chat }, mark: object): void =>
  tell(me.id, 'chat:updated', { chat_id: chat.id, ...mark })

api.post('/chats/:id/mute', async c => {
  const asked = askedChat(c)
  const { mine } = asked
  mine.muted_until = (await bodyOf(c, { until })).until
  // Reads muted_until when it runs, not when it was set up. If a mute until 100 is replaced by one
  // until 200, the timer left over from the first still reports muted: true.
  const tellNow = (): void => tellMark(asked, { muted: mine.muted_until > seconds() })
  tellNow()
  // 0 and FOREVER have no end to announce. For a time between them the devices hear once more when
  // it is over.
  if (mine.muted_until && mine.muted_until < FOREVER) later((mine.muted_until - seconds()) * 1000, tellNow)
  return done(c)
})
api.post('/chats/:id/pin', async c => {
  const asked = askedChat(c)
  const { pinned } = await bodyOf(c, { pinned: flag })
  asked.mine.pinned_at = pinned ? now() : undefined
  tellMark(asked, { chat_pinned: pinned })
  return done(c)
})
api.post('/chats/:id/archive', async c => {
  const asked = askedChat(c)
  const { archived } = await bodyOf(c, { archived: flag })
  asked.mine.archived = archived || undefined
  tellMark(asked, { archived })
  return done(c)
})
api.post('/chats/:id/unread', async c => {
  const { me, chat, mine } = askedChat(c)
  const { on } = await bodyOf(c, { on: flag })
  mine.marked_unread = on || undefined
  tell(me.id, 'chat:marked', { chat_id: chat.id, on })
  return done(c)
})

/** What somebody has who has blocked the asker stays theirs. */
const isBlocked = (chat: Chat, me: Account): boolean => !isPlain && blocks(peerIn(chat, me.id)?.id ?? 0, me.id)

api.delete('/chats/:id/history', async c => {
  const { me, chat, mine } = askedChat(c)
  if (chat.type === 'channel') throw new Refusal('تاریخچهٔ کانال پاک نمی‌شود', 403)
  const everyone =
    (await bodyOf(c, { for_everyone: maybe(flag) })).for_everyone && chat.type === 'private' && !isBlocked(chat, me)
  // Both marks go to the newest id but not backwards: with read at 35 and the newest at 40 they
  // become 40, and sees() then shows only what is above 40.
  mine.from = mine.read = Math.max(mine.read, newestId(chat.id))
  dropPushes(me.id, chat.id)
  // A saved chat has a single reader, so clearing it erases the messages themselves. When neither
  // condition holds they stay stored, and only this person's own mark hides them.
  if (everyone || chat.type === 'saved') eraseMessages(threadOf(chat.id))
  tell(everyone ? membersOf(chat) : me.id, 'chat:cleared', { chat_id: chat.id })
  return done(c)
})

const isOfficial = (chat: Chat): boolean => chat.id === amount('official_channel_id')

/** One's own other devices: their screens still show it. */
function tellOwn(me: number, chat: Chat): void {
  tell(me, 'chat:removed', { chat_id: chat.id, reason: 'left' })
  dropPushes(me, chat.id)
}

/**
 * Sends no event itself; the routes that call it do that. Channels that named this chat as their
 * discussion lose the reference, which would otherwise lead to a chat that chatOf() no longer
 * finds.
 */
function dissolve(chat: Chat): void {
  eraseMessages(threadOf(chat.id))
  forgetChat(chat)
  dropFiles(chat.avatar)
  for (const other of allChats()) if (other.discussion_chat_id === chat.id) other.discussion_chat_id = undefined
}

api.delete('/chats/:id', c => {
  const { me, chat, mine } = askedChat(c)
  // manages() is false for a saved chat, so that one is refused here too. In a private chat either
  // of the two may go on.
  if (isOfficial(chat) || (chat.type !== 'private' && !manages(chat, me)))
    throw new Refusal('اجازهٔ حذفِ این گفتگو را نداری', 403)
  if (!chat.secret && isBlocked(chat, me)) {
    // The other person keeps the chat, and it only leaves this one's list. Moving from and read
    // keeps the old messages out of sight should the chat show up again.
    Object.assign(mine, { hidden: true, from: newestId(chat.id), read: newestId(chat.id) })
    tellOwn(me.id, chat)
    return done(c)
  }
  const others = othersIn(chat, me.id)
  dissolve(chat)
  tell(others, 'chat:removed', { chat_id: chat.id, reason: 'deleted' })
  tellOwn(me.id, chat)
  if (chat.secret) tell(others, 'secret:gone', { id: chat.id })
  return done(c)
})

/** Who has been here longest, managers before everybody else. A channel isn't given to a subscriber. */
function heirOf(chat: Chat, leaving: number): number | undefined {
  const others = othersIn(chat, leaving).sort((a, b) => chat.members[a]!.joined - chat.members[b]!.joined)
  // With a member who joined at 10 and admins at 20 and 30, the admin of 20 takes over. Without
  // admins a group falls to the member of 10, and a channel to nobody.
  return others.find(id => chat.members[id]!.role === 'admin') ?? (chat.type === 'group' ? others[0] : undefined)
}

function depart(chat: Chat, who: Account, heir?: number): void {
  if (heir) giveRole(chat, heir, 'owner')
  dropMember(chat, who.id)
  // Written after dropMember has noted the newest id, so the line falls into the stretch that a
  // returning leaver doesn't see.
  if (chat.type === 'group') serviceLine(chat, who, { k: 'leave' })
}

onClose.push(account => {
  for (const chat of chatsOf(account.id).filter(({ type }) => type === 'group' || type === 'channel')) {
    const owns = chat.members[account.id]!.role === 'owner'
    const heir = owns ? heirOf(chat, account.id) : undefined
    if (membersOf(chat).length === 1) dissolve(chat)
    // A channel that nobody else looks after stays as it is for its readers.
    else if (!owns || heir) depart(chat, account, heir)
  }
})

api.post('/chats/:id/leave', c => {
  const { me, chat, mine } = askedChat(c)
  if (isOfficial(chat) || chat.type === 'saved') throw new Refusal('این گفتگو همیشه می‌ماند', 403)
  if (chat.type === 'private') {
    // Both stay members: only this person's own devices are told, and the other's list is left
    // alone.
    mine.hidden = true
    tellOwn(me.id, chat)
    return c.json({})
  }
  if (membersOf(chat).length === 1) {
    dissolve(chat)
    tellOwn(me.id, chat)
    return c.json({ deleted: true })
  }
  const heir = mine.role === 'owner' ? heirOf(chat, me.id) : undefined
  // Only a channel comes to this: in a group with somebody else left, heirOf() finds one.
  if (mine.role === 'owner' && !heir)
    throw new Refusal('این کانال مدیرِ دیگری ندارد — اول یک نفر را مدیر کن یا کانال را حذف کن', 409)
  if (heir)
    note(c, 'chat.owner_left', { user: me, target: chat.id, text: `از «${chat.title}» که خودش ساخته بود خارج شد` })
  depart(chat, me, heir)
  tellOwn(me.id, chat)
  return c.json(heir ? { new_owner: heir } : {})
})
