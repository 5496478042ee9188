// Which chats are sealed, as this device first saw them. What the server says later can end such a chat, never open it.
import { deviceMemory } from '../../core/device'
import { ck, offChange, offGet } from '../../core/net/offline'
import { S } from '../../core/state'
import { chatsWithPairs } from '../secret/keys'
import { asBegun, knowPerson } from '../secret/person'
import type { Chat } from '../../chats/types'
import type { SealedChat } from '../types'

type Kinds = Record<string, Exclude<Chat['type'], 'channel'> | 'secret'>
let kinds: Kinds = {}

const placeOfNote = (): string => `kinds:${S.me?.id ?? 0}`
const noted = (): Kinds | null => deviceMemory.json<Kinds>(placeOfNote())

export async function kindsFromDevice(): Promise<void> {
  kinds = { ...kinds, ...noted() }
  const [seen, secret] = await Promise.all([offGet<Kinds>('kv', ck('kinds')), chatsWithPairs()])
  kinds = { ...kinds, ...seen }
  for (const [id, person] of secret) {
    knowSecret(id)
    knowPerson(id, person)
  }
  note()
}

/** Beside the database, which some phones leave without an answer: there a sealed chat would be whatever the server calls it. */
function note(): void {
  deviceMemory.setJson(placeOfNote(), { ...noted(), ...kinds })
}

function store(): void {
  note()
  void offChange<Kinds>('kv', ck('kinds'), seen => ({ ...seen, ...kinds }))
}

/** Its key lies on this device. */
export function knowSecret(chatId: number | string): void {
  if (kinds[chatId] === 'secret') return
  kinds[chatId] = 'secret'
  store()
}

export function isSecret(chatId: number | string): boolean {
  return !!S.secret?.has(Number(chatId)) || kinds[chatId] === 'secret'
}

/** All that this device has known, those that are over too. */
export function secretsSeen(): number[] {
  return Object.keys(kinds)
    .filter(id => kinds[id] === 'secret')
    .map(Number)
}

/** Only a channel's posts travel open. */
export function E2EE_REQUIRED(chat: SealedChat | null | undefined): boolean {
  return !!chat && (chat.type !== 'channel' || chat.id in kinds)
}

/** Call it with every record that comes from the server: in it the chat is again what it was. */
export function keepKinds(chats: readonly Chat[]): void {
  let news = false
  for (const chat of chats) {
    const kind = kinds[chat.id] ?? (chat.secret || isSecret(chat.id) ? 'secret' : chat.type)
    if (kind === 'channel') continue
    news ||= !kinds[chat.id]
    kinds[chat.id] = kind
    if (kind === 'secret') Object.assign(chat, { type: 'private', secret: 1 }, asBegun(chat))
    else chat.type = kind
  }
  if (news) store()
}
