// For tests: people who write to each other.
import type { Socket } from 'socket.io-client'
import type { Chat } from '../../src/chats/types'
import type { Message } from '../../src/conversation/types'
import { ask, connect, newcomer, type Newcomer } from '../ground/trial'

export interface Ack {
  message?: Message
  error?: string
  retry_after?: number
  code?: string
}

/** The form of a reader's key; nobody opens these. */
export const WRAPPED = JSON.stringify({ eph: 'AAAA', iv: 'AAAA', wk: 'AAAA' })
/**
 * Nothing is encrypted: ct is the base64 of the words, and the named readers all get the same
 * payload. sealed('x', owner) makes one entry in keys; with no readers the list is empty.
 */
export function sealed(words: string, ...readers: Someone[]): { enc: 1; body: string; keys: object[] } {
  return {
    enc: 1,
    body: JSON.stringify({ iv: 'AAAA', ct: Buffer.from(words).toString('base64') }),
    keys: readers.map(({ user }) => ({ user_id: user.id, payload: WRAPPED })),
  }
}

export class Someone implements Newcomer {
  readonly token: string
  readonly user: Newcomer['user']
  private constructor(
    newcomer: Newcomer,
    readonly link: Socket,
  ) {
    this.token = newcomer.token
    this.user = newcomer.user
  }

  static async called(username: string): Promise<Someone> {
    const person = await newcomer(username)
    return new Someone(person, await connect(person))
  }

  /** The same person on a new page, after the server was away. */
  async reconnected(): Promise<Someone> {
    // Token and user carry over and only the link is new; the old one isn't closed here.
    return new Someone(this, await connect(this))
  }

  /** An event whose answer is awaited, so what follows it has happened too. */
  emit(event: string, payload: object): Promise<Ack> {
    // Rejects when no answer comes within 5 seconds.
    return this.link.timeout(5000).emitWithAck(event, payload) as Promise<Ack>
  }
  send(chat_id: number, payload: object): Promise<Ack> {
    // The payload is spread last, so a type in it replaces 'text'.
    return this.emit('message:send', { chat_id, type: 'text', ...payload })
  }
  /**
   * Call it before the act that causes the event, since only what arrives later is caught. It
   * takes the next one and has no time limit of its own.
   */
  hears<T>(event: string): Promise<T> {
    return new Promise(resolve => {
      this.link.once(event, resolve)
    })
  }

  async ask<T = Record<string, unknown>>(what: string, body?: unknown): Promise<T & { status: number }> {
    const answer = await ask<T>(what, { as: this, body })
    // status comes last, so it wins over a field of that name in the body.
    return { ...answer.body, status: answer.status }
  }
  async thread(chat: number, query = ''): Promise<Message[]> {
    return (await this.ask<{ messages: Message[] }>(`GET /chats/${chat}/messages${query}`)).messages
  }
  async row(chat: number): Promise<Chat | undefined> {
    return (await this.ask<{ chats: Chat[] }>('GET /chats')).chats.find(row => row.id === chat)
  }
  async chatWith(other: Someone): Promise<number> {
    return (await this.ask<{ chat: Chat }>('POST /chats/private', { user_id: other.user.id })).chat.id
  }
  /**
   * People are added one after another, so their order here is the order in which they joined. The
   * chat returned is as it was at its making, before they came.
   */
  async makes(type: 'group' | 'channel', title: string, ...members: Someone[]): Promise<Chat> {
    const { chat } = await this.ask<{ chat: Chat }>('POST /chats', { type, title, description: '', is_public: false })
    for (const member of members) await this.ask(`POST /chats/${chat.id}/members`, { user_id: member.user.id })
    return chat
  }
}
