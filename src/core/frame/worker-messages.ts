// The background worker tells an open page which notification was tapped.
import { app } from '../app'
import { S } from '../state'

interface Tapped { openChat?: number; openSvcOrder?: number; openPro?: 1; openCall?: number }

export function listenToWorker(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<Tapped | null>) => {
    const { openChat, openSvcOrder, openPro, openCall } = data ?? {}
    if (openChat) void quietly(() => app.openChat?.(openChat))
    if (openSvcOrder && !S.guest) void quietly(() => app.SvcStore?.openOrder(Number(openSvcOrder)))
    if (openPro && !S.guest) void quietly(() => app.openProPage?.())
    if (openCall) {
      window.focus()
      // The server rings again, and the call comes up.
      if (!app.inCall?.()) S.socket?.emit('call:sync')
    }
  })
}

async function quietly(open: () => unknown): Promise<void> {
  try { await open() } catch (reason) { console.warn('[notification]', reason) }
}
