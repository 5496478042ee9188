import { Explained } from '../../core/failures'
import { isPersian } from '../../core/text'

/** Why a file didn't reach the server. Its message is ready to be shown. */
export class UploadError extends Explained {
  /** `net`: the way to the server broke, so another try may get through. Without it the server refused. */
  constructor(
    message: string,
    readonly net = false,
  ) {
    super(message)
  }
}

/** The user took it back. Nobody is told: they know. */
export function cancelled(): UploadError {
  return new UploadError('cancelled')
}

/** A server in trouble, one that asks for patience, or an ended login: the same request may go through later. */
export function mayPassLater(status: number): boolean {
  return status === 401 || status === 408 || status === 429 || status >= 500
}

/** The server's own reason, when it wrote one for people. */
export function reasonIn(answer: string): string | null {
  try {
    const { error } = Object(JSON.parse(answer)) as { error?: unknown }
    return typeof error === 'string' && isPersian(error) ? error : null
  } catch {
    return null /* a gateway's page */
  }
}
