// The line about a call in the chat of two. Whoever called writes it. It waits on the device until the server has it, like every message.
import { lasted } from './clock'
import { dmWith } from './private-chat'
import type { SendPayload } from '../../accounts/types'
import { app } from '../../core/app'
import { Call, callState } from '../call'

/**
 * `missed` is what follows the word for a call that never connected, such as "-declined".
 * One that was answered has failed, whoever ended it: nobody missed it.
 */
export function callLine(missed = ''): SendPayload | undefined {
  const chat = Call.caller && Call.logPeer ? dmWith(Call.logPeer) : undefined
  if (!chat) return undefined
  const kind = Call.video || Call.hadVideo ? 'video' : 'voice'
  const duration = lasted() || null
  const how = callState() === 'connecting' ? '-failed' : missed
  // However many pages write it, a call has one line.
  const cid = Call.room ? `call-${Call.room}` : app.newCid()
  return { chat_id: chat.id, type: 'call', text: duration ? kind : `${kind}-missed${how}`, duration, cid }
}

/** Queues a call's line. It goes open, because it holds no words to seal. */
export async function sendCallLine(line: SendPayload): Promise<void> {
  if (await app.outboxAdd(line, line.text, 'call')) await app.outboxFlush()
}

export function writeCallLine(missed?: string): void {
  const line = callLine(missed)
  if (line) void sendCallLine(line)
}
