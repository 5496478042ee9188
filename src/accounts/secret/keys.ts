// The keys of secret chats: a pair for each chat on each device. The private half is copied nowhere, so whoever loses the device loses the words.
import { Explained } from '../../core/failures'
import { offChange, offOpen, offTx } from '../../core/net/offline'
import { fromBase64, fromUtf8, randomBytes, toBase64, utf8, type Bytes } from '../../core/pure/bytes'
import { inStore } from '../../core/pure/db'
import { importPrivate, importPublic } from '../../core/pure/open-sealed'
import { mintIdentity, publicHalf } from '../keys/identity-key'
import type { Notes } from './proven'
import type { Fingerprint } from './signs'

/** A chat's number, or the place of a pair whose chat doesn't exist yet. */
export type KeyPlace = number | string

/** Where the pair lies while the invitation is on its way to this person. */
export function invitationTo(userId: number): string {
  return `new:${userId}`
}

/** What the device itself knows of a secret chat, whatever the server says of it later. */
export interface StoredPair {
  jwk?: JsonWebKey
  at: number
  /** The other side's first half. */
  peer?: string
  notes?: Notes
  /** The chat is older than its notes. */
  older?: boolean
}

/** Fails without the device's database: a key that can't be kept must never be sent. */
async function onPairs<T>(mode: IDBTransactionMode, step: (pairs: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const db = await offOpen()
  if (!db) throw new Error('The database for secret keys does not open')
  return inStore(db, 'kv', mode, step)
}
const ALL = 'secret:priv:'
const keyOf = (place: KeyPlace): string => ALL + place
const pairAt = (place: KeyPlace): Promise<StoredPair | undefined> =>
  onPairs('readonly', pairs => pairs.get(keyOf(place)) as IDBRequest<StoredPair | undefined>)

/** The public half that belongs to the private one on this device. */
export async function publicHalfAt(place: KeyPlace): Promise<string | undefined> {
  const jwk = (await pairAt(place))?.jwk
  return jwk && publicHalf(jwk)
}

/** Changes what lies beside the private half; false when that failed. */
export function changePair(chatId: number, change: (pair?: StoredPair) => StoredPair | undefined): Promise<boolean> {
  return offChange('kv', keyOf(chatId), change)
}

/** The numbers of the chats whose pairs lie on this device. */
export async function chatsWithPairs(): Promise<string[]> {
  const places = await offTx(
    'kv',
    'readonly',
    pairs => pairs.getAllKeys(IDBKeyRange.bound(`${ALL}0`, `${ALL}:`)) as IDBRequest<string[]>,
  )
  return places?.map(place => place.slice(ALL.length)) ?? []
}

/** The other side's half as it came first: it is kept beside one's own, and no later one takes its place. */
export async function firstPeer(chatId: number, told?: string): Promise<string | undefined> {
  let first: string | undefined
  await changePair(chatId, pair => {
    first = pair && (pair.peer ?? told)
    return pair && first !== pair.peer ? { ...pair, peer: first } : undefined
  })
  return first
}

/** Answers the public half. A pair that is there already stays: the server may have its public half, though the answer got lost. */
async function makeKeys(place: KeyPlace): Promise<string> {
  const { jwk } = await mintIdentity()
  await onPairs('readwrite', pairs => {
    const read = pairs.get(keyOf(place)) as IDBRequest<StoredPair | undefined>
    read.onsuccess = () => {
      if (!read.result?.jwk) pairs.put({ jwk, at: Date.now(), notes: new Map() } satisfies StoredPair, keyOf(place))
    }
    return read
  })
  return (await publicHalfAt(place))!
}

/** Moves a pair; false when there is none. Fails where another one lies: the server may have named a chat that is there already. */
async function renameKeys(from: KeyPlace, to: KeyPlace): Promise<boolean> {
  const read = await onPairs('readwrite', pairs => {
    const found = pairs.get(keyOf(from)) as IDBRequest<StoredPair | undefined>
    found.onsuccess = () => {
      if (!found.result) return
      pairs.add(found.result, keyOf(to))
      pairs.delete(keyOf(from))
    }
    return found
  })
  if (read) chatKeys.delete(to)
  return !!read
}

/** The chat's messages can't be opened on this device any more. False when the key is still there. */
async function burnKeys(place: KeyPlace): Promise<boolean> {
  chatKeys.delete(place)
  if (!(await offOpen())) throw new Error('The database for secret keys does not open')
  try {
    await onPairs('readwrite', pairs => pairs.delete(keyOf(place)))
    return true
  } catch {
    return false
  }
}

/** Part of every chat key: both sides must have the same. */
const SALT = utf8('ovra-dimpel-k7')

/** Derived once a page. */
const chatKeys = new Map<KeyPlace, Promise<CryptoKey | null>>()

async function chatKey(chatId: number, peerPub?: string): Promise<CryptoKey | null> {
  const known = chatKeys.get(chatId)
  if (known || !peerPub) return known ?? null
  const deriving = deriveKey(chatId, peerPub)
  chatKeys.set(chatId, deriving)
  const forget = (): void => {
    if (chatKeys.get(chatId) === deriving) chatKeys.delete(chatId)
  }
  try {
    const key = await deriving
    if (!key) forget()
    return key
  } catch (failure) {
    forget()
    throw failure
  }
}

async function deriveKey(chatId: number, peerPub: string): Promise<CryptoKey | null> {
  const { jwk, peer = peerPub } = (await pairAt(chatId)) ?? {}
  if (!jwk) return null
  try {
    const [mine, theirs] = await Promise.all([importPrivate(jwk), importPublic(peer)])
    const shared = await crypto.subtle.deriveBits({ name: 'ECDH', public: theirs }, mine, 256)
    const root = await crypto.subtle.importKey('raw', shared, 'HKDF', false, ['deriveKey'])
    return await crypto.subtle.deriveKey(
      { name: 'HKDF', hash: 'SHA-256', salt: SALT, info: utf8(`chat:${chatId}`) },
      root,
      { name: 'AES-GCM', length: 256 },
      false,
      ['encrypt', 'decrypt'],
    )
  } catch (failure) {
    console.warn('[secret chat] no key', failure)
    return null
  }
}

async function encrypt(chatId: number, peerPub: string | undefined, text: string): Promise<string> {
  const key = await chatKey(chatId, peerPub)
  if (!key) throw new Explained('کلیدِ این چتِ مخفی روی این دستگاه نیست')
  const iv = randomBytes(12)
  const ct = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, utf8(text))
  return JSON.stringify({ v: 1, iv: toBase64(iv), ct: toBase64(ct) })
}

/** Null for whatever this device can't open. */
async function decrypt(chatId: number, peerPub: string | undefined, body: string): Promise<string | null> {
  const key = await chatKey(chatId, peerPub)
  if (!key) return null
  try {
    const { iv, ct } = Object(JSON.parse(body)) as { iv?: string; ct?: string }
    return iv && ct
      ? fromUtf8(
          await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(iv) satisfies Bytes }, key, fromBase64(ct)),
        )
      : null
  } catch {
    return null /* damaged, or sealed with another key */
  }
}

/** The table of signs comes with the sheet that shows them. */
async function fingerprint(mine?: string, theirs?: string): Promise<Fingerprint | null> {
  return (await import('./signs')).fingerprint(mine, theirs)
}

export const SECRET = {
  supported: !!globalThis.crypto?.subtle && 'indexedDB' in globalThis,
  makeKeys,
  renameKeys,
  encrypt,
  decrypt,
  fingerprint,
  burnKeys,
}
