// What was shared in a chat, by kind, as its profile lists it.
import { api, Refusal } from '../ground/api'
import { askedChat, sees, type Mine } from './chats'
import { threadOf, type StoredMessage } from './message-records'
import { viewFor } from './message-view'

const isGif = ({ file_path = '', file_name = '' }: StoredMessage): boolean =>
  file_path.startsWith('/gifs/') || /\.gif$/i.test(file_path) || /\.gif$/i.test(file_name)
const isSong = ({ file_name = '' }: StoredMessage): boolean =>
  /\.(mp3|m4a|aac|ogg|oga|opus|wav|flac|weba)$/i.test(file_name)

/** Of sealed messages the server knows the kind only: a song among them is a file, and a link stays unseen. */
const CATEGORIES: Record<string, (message: StoredMessage) => boolean> = {
  media: message => (message.type === 'image' && !isGif(message)) || message.type === 'video',
  files: message => message.type === 'file' && !isSong(message),
  music: message => message.type === 'file' && isSong(message),
  voice: message => message.type === 'voice' || message.type === 'videonote',
  links: message => message.type === 'text' && !message.enc && /https?:\/\//.test(message.text),
  gifs: message => message.type === 'image' && isGif(message),
}

function shared(me: number, { chat, mine }: Mine): StoredMessage[] {
  return threadOf(chat.id).filter(message => !message.view_ttl && sees(mine, me, message))
}

api.get('/chats/:id/shared/counts', c => {
  const { me, ...asked } = askedChat(c)
  const messages = shared(me.id, asked)
  return c.json({
    counts: Object.fromEntries(
      Object.entries(CATEGORIES).map(([name, belongs]) => [name, messages.filter(belongs).length]),
    ),
  })
})

api.get('/chats/:id/shared/:category', c => {
  const { me, ...asked } = askedChat(c)
  const category = c.req.param('category')
  const belongs = Object.hasOwn(CATEGORIES, category) && CATEGORIES[category]
  if (!belongs) throw new Refusal('این دسته وجود ندارد', 404)
  return c.json({
    items: shared(me.id, asked).filter(belongs).toReversed().slice(0, 1000).map(viewFor(asked.chat, me.id)),
  })
})
