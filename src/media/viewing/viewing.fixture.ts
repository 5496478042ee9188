// An open chat with pictures, for tests of those who show them.
import { vi } from 'vitest'
import type { Chat } from '../../chats/types'
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { S, type User } from '../../core/state'
import { play } from '../../../tests/helpers/others'

export const ME = 7

export const photo = (id: number, fields: Partial<Message> = {}): Message => ({
  id,
  chat_id: 1,
  sender_id: 2,
  created_at: id,
  type: 'image',
  text: '',
  file_path: `/uploads/${id}.jpg`,
  ...fields,
})

/** Came sealed; this device can open it. */
export const sealed = { _enc: true, _encFile: { fk: 'k', fiv: 'v' } }
/** Came sealed, for other devices. */
export const locked = { _enc: true, _encFile: null }

/** Its sealed files open when the test says so. */
export function openChatWith(...messages: Message[]): {
  opening: Map<number, { done: (url: string) => void; fail: () => void }>
} {
  const opening = new Map<number, { done: (url: string) => void; fail: () => void }>()
  Object.assign(S, { me: { id: ME } as User, activeChat: { id: 1, type: 'private' } as Chat, messages })
  play(app, {
    e2eeMediaCached: () => null,
    e2eeMediaUrl: ({ id }: Message) =>
      new Promise((resolve, reject) => {
        opening.set(id, { done: resolve, fail: () => reject(new Error('closed')) })
      }),
    e2eeMediaBlob: vi.fn().mockResolvedValue(new Blob(['opened'])),
    _plainMedia: new Map<string, string>(),
    plainMediaPut: path => {
      app._plainMedia.set(path!, `blob:${path}`)
    },
    _mediaDims: new Map(),
    gotoMsg: vi.fn(),
    openChat: vi.fn(),
    dropMessage: vi.fn((id: number) => {
      S.messages = S.messages.filter(message => message.id !== id)
    }),
    syncSecureFlag: vi.fn(),
    _otOpen: null,
  })
  return { opening }
}
