import { app } from '../../core/app'

export { mediaPath } from '../../core/safe'

/** The tiny blurred preview, which travels inside the message. */
export function thumbOf({ thumb }: { thumb?: string | undefined }): string | null {
  return app.thField(thumb).th ?? null
}
