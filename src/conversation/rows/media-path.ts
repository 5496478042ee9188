// Addresses in a message were written by somebody else's device.
import { app } from '../../core/app'
import { safeMedia } from '../../core/safe'

const OWN_ASSET = /^\/(gifs|stickers)\/([\w-]+\/)*[\w-]+\.\w+$/

/** Media load only from the service's uploads, the app's own pictures and files opened in this page. */
export function mediaPath(path: unknown): string | null {
  if (typeof path !== 'string' || path.startsWith('data:')) return null
  return OWN_ASSET.test(path) ? path : safeMedia(path)
}

/** The tiny blurred preview, which travels inside the message. */
export function thumbOf({ thumb }: { thumb?: string | undefined }): string | null { return app.thField(thumb).th ?? null }
