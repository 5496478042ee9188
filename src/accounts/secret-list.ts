// Which chats are secret ones. An empty list that hasn't loaded yet means "not known", never "none".
import { S } from '../core/state'
import type { SecretChat } from './types'

declare module '../core/state' {
  interface State {
    secret?: Map<number, SecretChat>
    secretLoaded?: boolean
  }
}
S.secret ??= new Map()
S.secretLoaded ??= false

export function isSecret(chatId: number | string): boolean { return !!S.secret?.has(Number(chatId)) }

/** After how many seconds a read message destroys itself. */
export const SECRET_TTL_LABELS: readonly (readonly [seconds: number, label: string])[] = [
  [0, 'خاموش'], [5, '۵ ثانیه'], [15, '۱۵ ثانیه'], [30, '۳۰ ثانیه'], [60, '۱ دقیقه'], [3600, '۱ ساعت'], [86_400, '۱ روز'], [604_800, '۱ هفته'],
]
