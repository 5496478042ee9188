// Opens what a notification or an address leads to.
import { announcedNamed } from '../announce'

/** The screen stays as it is when it can't be opened. */
export async function follow(message: string, value: string | number): Promise<void> {
  try { await announcedNamed('destinations', message)?.(value as never) } catch (reason) { console.warn(`[way] ${message}`, reason) }
}

/** The background worker tells an open page which notification was tapped. */
export function listenToWorker(): void {
  navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<Record<string, string | number> | null>) => {
    for (const [message, value] of Object.entries(data ?? {})) if (value) void follow(message, value)
  })
}
