// How many people have seen a channel's posts, kept fresh while the channel is open.
import { changed } from '../arrived'
import { api } from '../../core/net/api'
import { S } from '../../core/state'

const EVERY_MS = 30_000
const MOST = 80

let next: ReturnType<typeof setTimeout> | undefined

/** Asks again and again until another chat is open. */
export function followViews(chatId: number): void {
  clearTimeout(next)
  next = setTimeout(async () => {
    if (S.activeChat?.id !== chatId) return
    if (!document.hidden) await readViews(chatId)
    if (S.activeChat?.id === chatId) followViews(chatId)
  }, EVERY_MS)
}

async function readViews(chatId: number): Promise<void> {
  const ids = S.messages
    .filter(({ id, type }) => id > 0 && type !== 'service')
    .slice(-MOST)
    .map(({ id }) => id)
  if (!ids.length) return
  const { views = {} } = await api<{ views?: Record<string, number> }>(
    `/chats/${chatId}/views?ids=${ids.join()}`,
  ).catch(() => ({ views: {} })) // the next round asks again
  await changed(chatId, message => {
    const count = views[message.id]
    return !count || count === message.views ? message : { ...message, views: count }
  })
}
