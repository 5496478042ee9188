// A tapped notification: an open window is told where to go, or a new one opens there.
import { wayOf, type Notice } from '../core/pure/destinations'

declare const self: ServiceWorkerGlobalScope

export async function openTapped(notice: Notice | null): Promise<void> {
  const way = wayOf(notice ?? {})
  // The guide for computers is a page of this site too, and knows no chats.
  const window = (await self.clients.matchAll({ type: 'window', includeUncontrolled: true })).find(
    ({ url }) => new URL(url).pathname === '/',
  )
  if (!window) {
    await self.clients.openWindow(way?.address ?? '/')
    return
  }
  // A platform may refuse the focus; the window should still know.
  await window.focus().catch(() => undefined)
  if (way) window.postMessage({ [way.message]: way.value })
}
