// Secret chats: inviting, answering, and the end of messages that were read.
import { accountOf, signedIn, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { base64, bodyOf, id, oneOf } from '../ground/checks'
import { seconds } from '../ground/clock'
import type { SecretChat } from '../../src/accounts/types'
import {
  askedChat,
  chatsOf,
  forgetChat,
  membersOf,
  newChat,
  othersIn,
  peerIn,
  type Chat,
  type SecretState,
} from './chats'
import { expire } from './message-send'
import { changeMessage, eraseMessages, placeAfter, threadOf } from './message-records'
import { blocks, cardOf } from '../accounts/privacy'
import { tell } from '../ground/realtime'

function seenBy(userId: number, chat: Chat): SecretChat {
  const { state, ttl, pubs, initiator } = chat.secret!
  const peer = peerIn(chat, userId)!
  return {
    id: chat.id,
    state,
    ttl,
    my_pub: pubs[userId],
    peer_pub: pubs[peer.id],
    peer: cardOf(userId, peer),
    initiator: initiator === userId,
  }
}

const secretChats = (userId: number): Chat[] => chatsOf(userId).filter(chat => chat.secret)

api.get('/secret', c => {
  const { me } = signedIn(c)
  return c.json({ chats: secretChats(me.id).map(chat => seenBy(me.id, chat)) })
})

const publicKey = base64(91)

api.post('/secret/create', async c => {
  const { me } = signedIn(c)
  const { peer_id, pub } = await bodyOf(c, { peer_id: id, pub: publicKey })
  if (!accountOf(peer_id) || peer_id === me.id) throw new Refusal('این کاربر پیدا نشد', 404)
  if (blocks(peer_id, me.id) || blocks(me.id, peer_id)) throw new Refusal('به این کاربر نمی‌توانی دعوت بفرستی', 403)
  const open = secretChats(me.id).find(chat => chat.members[peer_id])
  if (open) {
    delete open.members[me.id]!.hidden
    return c.json({ chat: seenBy(me.id, open), existed: true })
  }
  const chat = newChat(
    'private',
    { [me.id]: 'member', [peer_id]: 'member' },
    { secret: { state: 'pending', initiator: me.id, ttl: 0, pubs: { [me.id]: pub } } },
  )
  tell(peer_id, 'secret:invite', seenBy(peer_id, chat))
  return c.json({ chat: seenBy(me.id, chat) })
})

function askedSecret(c: Asked): { me: Account; chat: Chat; secret: SecretState } {
  const { me, chat } = askedChat(c)
  if (!chat.secret) throw new Refusal('این چتِ مخفی دیگر نیست', 404)
  return { me, chat, secret: chat.secret }
}

api.post('/secret/:id/accept', async c => {
  const { me, chat, secret } = askedSecret(c)
  const { pub } = await bodyOf(c, { pub: publicKey })
  // Accepted before with the same key: only the answer got lost.
  if (secret.initiator !== me.id && secret.pubs[me.id] === pub) return c.json({ chat: seenBy(me.id, chat) })
  // Two devices of one person: the first answer counts, because only that device holds the key.
  if (secret.state !== 'pending' || secret.initiator === me.id)
    throw new Refusal('این دعوت روی دستگاهِ دیگری پاسخ داده شده', 409)
  secret.pubs[me.id] = pub
  secret.state = 'ready'
  // One's own other devices are told too: they would still show the invitation, and refusing it there would delete the chat for both.
  for (const one of membersOf(chat)) tell(one, 'secret:ready', seenBy(one, chat))
  return c.json({ chat: seenBy(me.id, chat) })
})

api.post('/secret/:id/reject', c => {
  const { me, chat } = askedSecret(c)
  const others = othersIn(chat, me.id)
  eraseMessages(threadOf(chat.id))
  forgetChat(chat)
  tell(others, 'secret:gone', { id: chat.id })
  // One's own other devices still show it.
  tell(me.id, 'chat:removed', { chat_id: chat.id, reason: 'left' })
  return done(c)
})

api.post('/secret/:id/ttl', async c => {
  const { chat, secret } = askedSecret(c)
  secret.ttl = (await bodyOf(c, { ttl: oneOf(0, 5, 15, 30, 60, 3600, 86_400, 604_800) })).ttl
  tell(membersOf(chat), 'secret:ttl', { id: chat.id, ttl: secret.ttl })
  return done(c)
})

/** Starts the clocks of what somebody has just read. */
export function burnRead(chat: Chat, reader: number, after: number, upto: number): void {
  const thread = threadOf(chat.id)
  for (const message of thread.slice(placeAfter(thread, after), placeAfter(thread, upto))) {
    if (message.sender_id === reader || !message.burn_after) continue
    changeMessage(message, { expires_at: seconds() + message.burn_after })
    expire(message)
  }
}
