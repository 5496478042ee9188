// A small open chat for tests: who is there, and what the rows ask of others.
import type { Message } from '../types'
import type { Chat } from '../../chats/types'
import { app, offer, type App } from '../../core/app'
import { element } from '../../core/markup'
import { S, type User } from '../../core/state'
import { bindRow } from './bind'
import { messageRow } from './row'
import type { Neighbours } from './runs'

export const ME = 1
export const PEER = 2

export function openTestChat(type: Chat['type'] = 'private'): void {
  for (const key of Object.keys(app)) delete app[key as keyof App]
  offer({
    svcText: () => 'یک رویداد',
    previewPlain: text => text?.replace(/\|\|.+\|\|/g, '▒') ?? '',
    isSecretChat: () => false,
    validWaveform: text => (typeof text === 'string' ? text : null),
    thField: th => (typeof th === 'string' && th.startsWith('data:image/jpeg') ? { th } : {}),
    e2eeMediaCached: () => null,
    e2eeMediaForget: () => {
      /* nothing opened here */
    },
    observeMedia: () => {
      /* their places stay empty */
    },
  })
  S.me = { id: ME, username: 'Sara_M', display_name: 'سارا' } as User
  S.activeChat = { id: 5, type, title: 'نیلوفر', peer_id: PEER }
  Object.assign(S, {
    chats: [S.activeChat],
    messages: [],
    selected: undefined,
    selectMode: false,
    unreadFrom: 0,
    socket: null,
  })
}

let last = 0
/** Each one is written ten seconds after the one before. */
export function said(fields: Partial<Message> = {}): Message {
  last++
  return {
    id: last,
    chat_id: 5,
    sender_id: PEER,
    sender_name: 'نیلوفر',
    created_at: 1_760_000_000 + last * 10,
    type: 'text',
    text: 'سلام',
    ...fields,
  }
}

/** The message's row as it stands in the thread. */
export function drawn(message: Message, neighbours?: Neighbours): HTMLElement {
  const row = element(messageRow(message, neighbours))
  bindRow(row, message)
  return row
}
