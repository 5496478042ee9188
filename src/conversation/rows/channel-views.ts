// How many people have seen a channel's posts, kept fresh while the channel is open.
import { onScreen } from '../place'
import { $ } from '../../core/dom'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { fmtViews } from './stamp'

const EVERY_MS = 30_000
const MOST = 80

declare module '../../core/state' {
  interface State {
    _viewsT?: ReturnType<typeof setTimeout>
  }
}

/** Asks again and again until another chat is open, but not while the same posts as before lie there. */
export function channelViewsTick(chatId: number, before = ''): void {
  clearTimeout(S._viewsT)
  S._viewsT = setTimeout(async () => {
    const still = (): boolean => S.activeChat?.id === chatId && S.activeChat.type === 'channel'
    if (!still()) return
    const posts = document.hidden ? before : onScreen().join()
    if (posts !== before) await readViews(chatId)
    if (still()) channelViewsTick(chatId, posts)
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
  for (const message of S.messages) {
    const count = views[message.id]
    if (!count || count === message.views) continue
    message.views = count
    const shown = $(`#msg-${message.id} .stamp .views-count`)
    if (shown) shown.textContent = fmtViews(count)
  }
}
