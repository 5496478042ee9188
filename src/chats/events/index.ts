// Every event of the server that isn't about a call, and what answers it.
import { adminAlert, walletUpdated } from './account'
import * as chats from './chat-life'
import * as messages from './messages'
import { newMessage } from './new-message'
import { presence, typing } from './people'
import * as receipts from './receipts'
import * as secrecy from './secrecy'
import { showMention } from '../notices'
import { app } from '../../core/app'

const EVENTS: Record<string, (payload: never) => unknown> = {
  'message:new': newMessage,
  'message:delivered': receipts.delivered,
  'message:edited': messages.edited,
  'message:edited-full': messages.editedWhole,
  'message:media-updated': messages.mediaReady,
  'message:deleted': messages.deleted,
  'message:burned': messages.burned,
  'message:opened': messages.opened,
  'message:screenshot': messages.mediaPhotographed,
  'message:pinned': messages.pinned,
  'poll:updated': messages.pollUpdated,
  'reaction:updated': messages.reactionsUpdated,

  'chat:read': receipts.read,
  'chat:read:self': receipts.readElsewhere,
  'chat:marked': receipts.markedElsewhere,
  'chat:updated': chats.updated,
  'chat:added': chats.added,
  'chat:removed': chats.removed,
  'chat:cleared': chats.cleared,
  'scheduled:failed': chats.scheduledFailed,
  typing: typing,
  presence: presence,
  mention: ({ chat_id, from, message_id }: { chat_id: number; from?: string; message_id?: number }) =>
    showMention(chat_id, from, message_id),

  'secret:invite': secrecy.invited,
  'secret:ready': secrecy.accepted,
  'secret:ttl': secrecy.timerChanged,
  'secret:gone': secrecy.gone,
  'secret:burned': secrecy.selfDestroyed,
  'secret:screenshot': secrecy.chatPhotographed,
  'e2ee:retry': () => app.e2eeHealSoon(),
  'e2ee:rekeyed': (payload: { id: number; chat_id: number; enc_key: string }) => app.e2eeRekeyed(payload),
  'e2ee:key-changed': secrecy.keyChanged,

  'admin:alert': adminAlert,
  'wallet:updated': walletUpdated,
}

export const serverEvents = Object.entries(EVENTS)
