// The search over everything. The words of sealed messages are found on the devices only.
import type { Found } from '../../src/chats/types'
import { normSearch } from '../../src/core/text'
import { signedIn } from '../accounts/accounts'
import { api } from '../ground/api'
import { allChats, chatsOf, isSealed, sees } from './chats'
import { threadOf } from './message-records'
import { viewFor } from './message-view'
import { searchPeople } from '../accounts/people'
import { cardOf } from '../accounts/privacy'

const MOST = 30

api.get('/search', c => {
  const { me } = signedIn(c)
  const sought = normSearch(c.req.query('q')).trim()
  if (sought.length < 2) return c.json({})
  const has = (words = ''): boolean => normSearch(words).includes(sought)

  const open = chatsOf(me.id)
    .filter(chat => !isSealed(chat))
    .flatMap(chat =>
      threadOf(chat.id)
        .filter(message => message.type !== 'service' && sees(chat.members[me.id]!, me.id, message))
        .map(message => ({ chat, message })),
    )
    .sort((a, b) => b.message.id - a.message.id)
  const found: Found = {
    messages: open
      .filter(({ message }) => has(message.text))
      .slice(0, MOST)
      .map(({ chat, message }) => {
        const { id, chat_id, sender_name, text, created_at } = viewFor(chat, me.id)(message)
        return { id, chat_id, chat_title: chat.title, sender_name, text, created_at }
      }),
    files: open
      .filter(({ message }) => message.type === 'file' && has(message.file_name))
      .slice(0, MOST)
      .map(({ chat, message: { id, chat_id, file_name = '', file_size } }) => ({
        id,
        chat_id,
        chat_title: chat.title,
        file_name,
        file_size,
      })),
    users: searchPeople(me.id, sought).map(person => cardOf(me.id, person)),
    chats: allChats()
      .filter(
        chat =>
          (chat.type === 'group' || chat.type === 'channel') &&
          (chat.is_public || chat.members[me.id]) &&
          (has(chat.title) || normSearch(chat.username).includes(sought.replace(/^@/, ''))),
      )
      .slice(0, MOST)
      .map(({ id, title, avatar, type, members }) => ({ id, title, avatar, type, joined: !!members[me.id] })),
  }
  return c.json(found)
})
