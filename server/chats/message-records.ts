// Every message in memory: by number, by chat in their order, and by the name that its sender's device gave it.
import type { MessageType } from '../../src/conversation/types'
import { seconds } from '../ground/clock'
import { dropFiles, usesFile } from '../ground/files'
import { longList, onLoad } from '../ground/state'

/** One reader's copy of a message's key. */
export interface ReaderKey {
  payload: string
  kid?: string
}

export interface StoredPoll {
  question: string
  options: string[]
  multiple: boolean
  /** By person, the numbers of the options. */
  votes: Record<number, number[]>
}

export interface StoredMessage {
  id: number
  chat_id: number
  sender_id: number
  created_at: number
  type: MessageType
  /** The words, or the sealed body. */
  text: string
  client_id?: string
  enc?: 1
  /** By reader. */
  keys?: Record<number, ReaderKey>
  /** Who asked for a key that fits. */
  asked?: number[]

  file_path?: string
  file_name?: string
  file_size?: number
  duration?: number
  thumb?: string
  waveform?: string
  w?: number
  h?: number

  /** One-time media: -1 to view once, above 0 the seconds it may be seen. */
  view_ttl?: number
  /** When which reader opened it. */
  opened?: Record<number, number>

  reply_to?: number
  forward?: { name: string; id?: number; type: 'user' | 'channel' }
  story_id?: number
  edited_at?: number
  expires_at?: number
  /** In a secret chat: how many seconds after its reading it goes. */
  burn_after?: number
  pinned_at?: number
  reactions?: Record<number, string>
  poll?: StoredPoll
  /** When its people made what they chose last, in seconds, by person and kind. */
  made_at?: Record<string, number>
  /** Who deleted it for themselves. */
  hidden?: number[]
  /** Only its number and its sender's name for it are left, so that a late repeat of the send isn't stored as a new message. */
  erased?: true
}

const messages = longList<StoredMessage>('messages')
let last = 0
const threads = new Map<number, StoredMessage[]>()
const sends = new Map<string, StoredMessage>()

const sendName = (sender: number, clientId: string): string => `${sender}:${clientId}`

/** How many messages share a file. */
const files = new Map<string, number>()
function countFile({ file_path }: StoredMessage, more: 1 | -1): void {
  if (file_path) files.set(file_path, (files.get(file_path) ?? 0) + more)
}
usesFile.push(path => !!files.get(path))

function index(message: StoredMessage): void {
  last = Math.max(last, message.id)
  if (message.client_id) sends.set(sendName(message.sender_id, message.client_id), message)
  if (message.erased) return
  countFile(message, 1)
  const thread = threads.get(message.chat_id)
  if (thread) thread.push(message)
  else threads.set(message.chat_id, [message])
}

onLoad.push(() => {
  last = 0
  threads.clear()
  sends.clear()
  files.clear()
  for (const message of [...messages.list.values()].sort((a, b) => a.id - b.id)) index(message)
})

/** A chat's messages, oldest first. */
export function threadOf(chatId: number): readonly StoredMessage[] {
  return threads.get(chatId) ?? []
}

export function allMessages(): StoredMessage[] {
  return [...threads.values()].flat()
}

/** A message that still stands. */
export function messageOf(id: number): StoredMessage | undefined {
  const message = messages.list.get(id)
  return message?.erased ? undefined : message
}

/** What a device has sent under this name already; perhaps erased since. */
export function sentAs(sender: number, clientId: string): StoredMessage | undefined {
  return sends.get(sendName(sender, clientId))
}

export type NewMessage = Omit<StoredMessage, 'id' | 'created_at'> & { created_at?: number }

export function storeMessage(given: NewMessage): StoredMessage {
  const message = { created_at: seconds(), ...given, id: last + 1 }
  messages.list.set(message.id, message)
  index(message)
  messages.changed(message)
  return message
}

export function changeMessage(message: StoredMessage, fields: Partial<StoredMessage>): void {
  Object.assign(message, fields)
  messages.changed(message)
}

/** Called with the numbers of messages that are gone for everybody, for what refers to them. */
export const onErase: ((ids: ReadonlySet<number>) => void)[] = []

/** Takes messages out of all records, with the files that nothing else uses. */
export function eraseMessages(gone: readonly StoredMessage[]): void {
  const ids = new Set(gone.map(message => message.id))
  const paths = gone.map(message => message.file_path)
  for (const chat of new Set(gone.map(message => message.chat_id)))
    threads.set(
      chat,
      threadOf(chat).filter(message => !ids.has(message.id)),
    )
  for (const message of gone) {
    countFile(message, -1)
    const { id, sender_id, client_id } = message
    for (const field of Object.keys(message)) delete (message as unknown as Record<string, unknown>)[field]
    changeMessage(message, {
      id,
      sender_id,
      client_id,
      chat_id: 0,
      created_at: 0,
      type: 'text',
      text: '',
      erased: true,
    })
  }
  for (const told of onErase) told(ids)
  dropFiles(...paths)
}

/** How many messages of a thread are not newer than this one. */
export function placeAfter(thread: readonly StoredMessage[], id: number): number {
  let low = 0
  let high = thread.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (thread[middle]!.id <= id) low = middle + 1
    else high = middle
  }
  return low
}

/** The newest message's number, 0 in an empty chat. */
export function newestId(chatId: number): number {
  return threadOf(chatId).at(-1)?.id ?? 0
}
