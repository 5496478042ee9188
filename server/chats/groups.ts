// Groups and channels: making them and what their managers set.
import { isVisible } from '../../src/core/pure/visible'
import { byUsername, nameTaken, signedIn, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, formOf, id, maybe, oneOf, text, type Check } from '../ground/checks'
import { seconds } from '../ground/clock'
import { detailFor } from './chat-list'
import {
  askedChat,
  byPublicName,
  chatOf,
  chatsOf,
  manages,
  membersOf,
  needManager,
  newChat,
  newInvite,
  type Chat,
  type Mine,
} from './chats'
import { threadOf } from './message-records'
import { pictureIn } from '../accounts/people'
import { dropFiles } from '../ground/files'
import { tell } from '../ground/realtime'
import { serviceLine } from './service-lines'
import { note } from '../staff/log'
import { REPEAT_S } from '../staff/repeats'

function titleIn(given: string): string {
  const title = given.trim()
  if (!isVisible(title) || title.length > 80) throw new Refusal('یک نام بنویس — حداکثر ۸۰ حرف')
  return title
}
function descriptionIn(given: string): string {
  if (given.length > 500) throw new Refusal('توضیحات حداکثر ۵۰۰ حرف')
  return given.trim()
}

/** The same one, minutes old and still as it was made: somebody has filled in the form anew after a lost answer. */
function justMade(me: Account, wanted: Pick<Chat, 'type' | 'title' | 'description' | 'is_public'>): Chat | undefined {
  return chatsOf(me.id).find(
    chat =>
      chat.created_at > seconds() - REPEAT_S &&
      membersOf(chat).length === 1 &&
      threadOf(chat.id).length === 1 &&
      Object.entries(wanted).every(([field, value]) => chat[field as keyof Chat] === value),
  )
}

api.post('/chats', async c => {
  const { me } = signedIn(c)
  const { type, is_public, cid, ...words } = await bodyOf(c, {
    cid: maybe(text(40)),
    type: oneOf('group', 'channel'),
    title: text(1000),
    description: maybe(text(5000)),
    is_public: maybe(flag),
  })
  const wanted = {
    title: titleIn(words.title),
    description: descriptionIn(words.description ?? ''),
    is_public: !!is_public,
  }
  const asked =
    cid &&
    chatsOf(me.id).find(chat => chat.client_id === cid && chat.type === type && chat.members[me.id]!.role === 'owner')
  if (asked) {
    // The name may have been put right between the two taps.
    if (asked.title !== wanted.title) serviceLine(asked, me, { k: 'title', title: wanted.title })
    Object.assign(asked, wanted)
    return c.json({ chat: detailFor(asked, me) })
  }
  const before = justMade(me, { type, ...wanted })
  if (before) return c.json({ chat: detailFor(before, me) })
  const chat = newChat(type, { [me.id]: 'owner' }, { ...wanted, client_id: cid })
  serviceLine(chat, me, { k: 'create', title: chat.title })
  return c.json({ chat: detailFor(chat, me) })
})

/** A group or channel that the asker manages. */
export function managedChat(c: Asked): Mine & { me: Account } {
  const asked = askedChat(c)
  needManager(asked.chat, asked.me)
  return asked
}

api.patch('/chats/:id', async c => {
  const { me, chat } = managedChat(c)
  const form = await formOf(c)
  const before = { ...chat }
  const changes: Partial<Chat> = {
    ...(typeof form.title === 'string' && { title: titleIn(form.title) }),
    ...(typeof form.description === 'string' && { description: descriptionIn(form.description) }),
    ...(form.avatar instanceof File
      ? { avatar: await pictureIn(form.avatar, me.id, chat.avatar) }
      : form.remove_avatar === '1' && { avatar: '' }),
  }
  Object.assign(chat, changes)
  if (chat.title !== before.title) serviceLine(chat, me, { k: 'title', title: chat.title })
  if (chat.avatar !== before.avatar) serviceLine(chat, me, { k: chat.avatar ? 'photo' : 'photo_rm' })
  if (chat.avatar !== before.avatar) dropFiles(before.avatar)
  tellUpdated(chat)
  return c.json({ chat: detailFor(chat, me) })
})

function tellUpdated(chat: Chat): void {
  const { id, title, description, avatar, is_public, members_can_post, members_can_media } = chat
  tell(membersOf(chat), 'chat:updated', {
    chat_id: id,
    title,
    description,
    avatar,
    is_public,
    members_can_post,
    members_can_media,
  })
}

api.patch('/chats/:id/username', async c => {
  const { chat } = managedChat(c)
  const username = (await bodyOf(c, { username: text(200) })).username.trim().replace(/^@/, '')
  if (username && !/^[A-Za-z0-9_]{3,32}$/.test(username))
    throw new Refusal('نام کاربری فقط حروفِ انگلیسی، عدد و _ می‌گیرد — بین ۳ تا ۳۲ حرف')
  if (username && (byUsername(username) || (byPublicName(username) ?? chat) !== chat)) throw nameTaken()
  Object.assign(chat, { username, is_public: !!username })
  tellUpdated(chat)
  return c.json({ username })
})

/** Null takes it away. */
const discussion: Check<number | null | undefined> = value =>
  value === null || value === undefined ? value : id(value)

api.patch('/chats/:id/settings', async c => {
  const { me, chat } = managedChat(c)
  const given = await bodyOf(c, {
    join_mode: maybe(oneOf('open', 'request')),
    members_can_post: maybe(flag),
    members_can_media: maybe(flag),
    slowmode: maybe(oneOf(0, 10, 30, 60, 300, 900)),
    discussion_chat_id: discussion,
  })
  if (given.discussion_chat_id) {
    const group = chatOf(given.discussion_chat_id)
    if (chat.type !== 'channel' || group?.type !== 'group' || !manages(group, me))
      throw new Refusal('گروهی را انتخاب کن که مدیرش هستی')
  }
  const { members_can_post, members_can_media, slowmode, ...both } = given
  const changes = { ...both, ...(chat.type === 'group' && { members_can_post, members_can_media, slowmode }) }
  Object.assign(
    chat,
    Object.fromEntries(
      Object.entries(changes)
        .filter(([, value]) => value !== undefined)
        .map(([key, value]) => [key, value ?? undefined]),
    ),
  )
  note(c, 'chat.settings', { user: me, target: chat.id, text: `تنظیماتِ «${chat.title}» را عوض کرد` })
  tellUpdated(chat)
  return done(c)
})

api.post('/chats/:id/invite/revoke', c => {
  const { chat } = managedChat(c)
  chat.invite_code = newInvite()
  return c.json({ invite_code: chat.invite_code })
})
