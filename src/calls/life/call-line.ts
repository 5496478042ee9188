// The line about a call in the chat of two. Whoever called writes it, straight to the link: it holds no words to seal.
import { lasted } from './clock'
import { dmWith } from './private-chat'
import { S } from '../../core/state'
import { Call } from '../call'

/** `missed` is what follows the word for a call that never connected, such as "-declined". */
export function writeCallLine(missed = ''): void {
  const chat = Call.caller && Call.logPeer ? dmWith(Call.logPeer) : undefined
  if (!chat) return
  const kind = Call.video || Call.hadVideo ? 'video' : 'voice', duration = lasted() || null
  S.socket?.emit('message:send', { chat_id: chat.id, type: 'call', text: duration ? kind : `${kind}-missed${missed}`, duration })
}
