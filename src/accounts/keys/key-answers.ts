// Public keys as the server last gave them, kept on this device: with them a message is sealed without waiting for a slow network.
import { serverNow } from '../../core/clock'
import { api } from '../../core/net/api'
import { snapGet, snapPut, type Snapshot } from '../../core/net/copies'
import { ck, offChange, offDel } from '../../core/net/offline'
import { isOffline } from '../../core/net/status'
import { E2EE } from './e2ee'

interface KeyAnswer {
  pub?: string
  keys?: { user_id: number; pub: string }[]
}

const E2K_TTL = 30 * 86_400_000
const GROUPS = 'e2k:groups'
const MOST_GROUPS = 200
/** How long a group's message waits for the newest list of members while there is an older one. */
const PATIENCE_MS = 4000

const groupPath = (chatId: number): string => `/e2ee/chat/${chatId}/keys`
const isGroup = (path: string): boolean => path.startsWith('/e2ee/chat/')

/** Paths whose kept answer is the newest one: asked over this connection, and no change was told since. */
const newest = new Set<string>()
const asking = new Map<string, Promise<unknown>>()

/** The answer to a question about keys: the kept one while it serves, else the server's. */
export async function e2kApi(path: string): Promise<unknown> {
  const kept = await e2kGet(path)
  if (kept && (newest.has(path) || isOffline())) return kept
  const answer = ask(path)
  if (!kept) return answer
  const served = answer.catch(() => kept)
  // What was sealed for a person's older key is sealed again by itself. Who has joined a group since would never read it.
  return isGroup(path)
    ? Promise.race([
        served,
        new Promise(resolve => {
          setTimeout(() => resolve(kept), PATIENCE_MS)
        }),
      ])
    : kept
}

/** One request for all who want to know; its answer is kept unless a change was told meanwhile. */
function ask(path: string): Promise<unknown> {
  const running =
    asking.get(path) ??
    api(path)
      .then(async answer => {
        if (asking.get(path) === running && usable(answer)) {
          await e2kPut(path, answer)
          newest.add(path)
        }
        return answer
      })
      .finally(() => {
        if (asking.get(path) === running) asking.delete(path)
      })
  asking.set(path, running)
  return running
}

function usable(answer: unknown): answer is KeyAnswer {
  const { pub, keys } = Object(answer) as KeyAnswer
  return !!pub || (Array.isArray(keys) && keys.length > 0)
}

async function e2kPut(path: string, answer: KeyAnswer): Promise<void> {
  await snapPut(`e2k:${path}`, answer)
  if (!isGroup(path)) return
  await offChange<Snapshot<string[]>>('kv', ck(GROUPS), listed => {
    const paths = fresh(listed) ?? []
    return paths.includes(path) ? undefined : { v: [...paths, path].slice(-MOST_GROUPS), at: serverNow() * 1000 }
  })
}

export async function e2kGet<T = unknown>(path: string): Promise<T | null> {
  return fresh(await snapGet<T>(`e2k:${path}`))
}

function fresh<T>(copy: Snapshot<T> | null | undefined): T | null {
  return copy && serverNow() * 1000 - copy.at < E2K_TTL ? copy.v : null
}

/** A changed key may have been missed while the link was down: every answer is asked for anew, and the kept one serves until then. */
export function askKeysAnew(): void {
  newest.clear()
}

/** Somebody has come into the group or left it. */
export function groupChanged(chatId: number): void {
  newest.delete(groupPath(chatId))
  asking.delete(groupPath(chatId))
}

/** Somebody's key has changed: every answer with the old one goes. */
export async function e2kForget(userId: number | string): Promise<void> {
  newest.clear()
  asking.clear()
  const drop = (path: string): Promise<void> => offDel('kv', ck(`e2k:${path}`))
  const groups = (await e2kGet<string[]>('groups')) ?? []
  await Promise.all([
    drop(`/e2ee/key/${userId}`),
    ...groups.map(async path => {
      const group = await e2kGet<KeyAnswer>(path)
      if (group?.keys?.some(({ user_id }) => user_id === Number(userId))) await drop(path)
    }),
  ])
}

interface PublicKey {
  pubKey: CryptoKey
  kid: string
}
const imported = new Map<string, PublicKey>()

/** Null when it isn't a key. Each is imported once, not for every message. */
export async function e2kImport(pub: string): Promise<PublicKey | null> {
  const known = imported.get(pub)
  if (known) return known
  const [pubKey, kid] = await Promise.all([E2EE.importPubKey(pub), E2EE.kidOf(pub)])
  if (pubKey) imported.set(pub, { pubKey, kid })
  return pubKey && { pubKey, kid }
}
