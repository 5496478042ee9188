import type { Message } from '../types'
import { serverNow } from '../../core/clock'

/** Its time to destroy itself hasn't come. */
export function isAlive({ expires_at }: Message): boolean {
  return !expires_at || expires_at > serverNow()
}
