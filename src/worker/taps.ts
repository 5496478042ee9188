// A tapped notification: an open window is told where to go, or a new one opens there.
import type { TapData } from './push'

declare const self: ServiceWorkerGlobalScope

export async function openTapped(tapped: TapData | null): Promise<void> {
  const data = tapped ?? {}
  const [window] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  if (!window) {
    await self.clients.openWindow(startAddress(data))
    return
  }
  // A platform may refuse the focus; the window should still know.
  await window.focus().catch(() => undefined)
  window.postMessage(pageMessage(data))
}

export function pageMessage({ call, from_id, svc_order, go, chat_id }: TapData): Record<string, unknown> {
  if (call) return { openCall: from_id }
  if (svc_order) return { openSvcOrder: svc_order }
  if (go === 'pro') return { openPro: 1 }
  return { openChat: chat_id }
}

/** A ring needs no address: a fresh start asks the server for it by itself. */
export function startAddress({ call, svc_order, go, chat_id }: TapData): string {
  if (go === 'pro') return '/?go=pro'
  if (svc_order) return `/?svc_order=${encodeURIComponent(svc_order)}`
  return !call && chat_id ? `/?chat=${encodeURIComponent(chat_id)}` : '/'
}
