// Device copies of public keys, so that a message written without a network can still be sealed and wait its turn.
import { api } from '../../core/net/api'
import { snapGet, snapPut, type Snapshot } from '../../core/net/copies'
import { ck, offChange, offDel } from '../../core/net/offline'
import { isOffline } from '../../core/net/status'
import { E2EE } from './e2ee'

interface KeyAnswer { pub?: string; keys?: { user_id: number; pub: string }[] }

const E2K_TTL = 30 * 86_400_000
const GROUPS = 'e2k:groups'
const MOST_GROUPS = 200

const imported = new Map<string, CryptoKey>()

/** With a copy at hand nobody waits longer for a server that keeps silent: the words aren't stored before they are sealed. */
const PATIENCE_MS = 4000

/** The server's answer when it can be had, else this device's copy of it. */
export async function e2kApi(path: string): Promise<unknown> {
  const copy = await e2kGet(path)
  const kept = usable(copy)
  if (kept && isOffline()) return copy
  try {
    const answer = await api(path, kept ? { timeout: PATIENCE_MS } : {})
    if (usable(answer)) void e2kPut(path, answer)
    return answer
  } catch (failure) {
    if (kept) return copy
    throw failure
  }
}

function usable(answer: unknown): boolean {
  const { pub, keys } = Object(answer) as KeyAnswer
  return !!pub || Array.isArray(keys) && keys.length > 0
}

async function e2kPut(path: string, answer: unknown): Promise<void> {
  await snapPut(`e2k:${path}`, answer)
  if (!path.startsWith('/e2ee/chat/')) return
  await offChange<Snapshot<string[]>>('kv', ck(GROUPS), listed => {
    const paths = fresh(listed) ?? []
    return paths.includes(path) ? undefined : { v: [...paths, path].slice(-MOST_GROUPS), at: Date.now() }
  })
}

export async function e2kGet<T = unknown>(path: string): Promise<T | null> { return fresh(await snapGet<T>(`e2k:${path}`)) }

function fresh<T>(copy: Snapshot<T> | null | undefined): T | null {
  return copy && Date.now() - copy.at < E2K_TTL ? copy.v : null
}

/** Somebody's key has changed: nothing may be sealed for the old one any more. */
export async function e2kForget(userId: number | string): Promise<void> {
  imported.clear()
  const groups = await e2kGet<string[]>('groups') ?? []
  await Promise.all([`/e2ee/key/${userId}`, ...groups, 'groups'].map(path => offDel('kv', ck(`e2k:${path}`))))
}

/** Null when it isn't a key. A group's keys are imported once, not for every message. */
export async function e2kImport(pub: string): Promise<CryptoKey | null> {
  const key = imported.get(pub) ?? await E2EE.importPubKey(pub)
  if (key) imported.set(pub, key)
  return key
}
