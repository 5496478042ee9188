// Opens what a notification or an address leads to.
import { announce, announcedNamed } from '../announce'
import { app } from '../app'

/** The screen stays as it is when it can't be opened. */
export async function follow(message: string, value: string | number): Promise<void> {
  const way = (): ((value: never) => unknown) | undefined => announcedNamed('destinations', message)
  try {
    // Those of the messenger come with it, behind the first screen.
    if (!way()) await app.messenger()
    await way()?.(value as never)
  } catch (reason) {
    console.warn(`[way] ${message}`, reason)
  }
}

const firstScreen = new Promise<void>(resolve => {
  announce({ onSection: () => resolve() })
})

/** The background worker tells an open page which notification was tapped. Browsers keep its words for who listens before the page has loaded. */
export function listenToWorker(): void {
  navigator.serviceWorker?.addEventListener(
    'message',
    async ({ data }: MessageEvent<Record<string, string | number> | null>) => {
      await firstScreen
      for (const [message, value] of Object.entries(data ?? {})) if (value) void follow(message, value)
    },
  )
}
