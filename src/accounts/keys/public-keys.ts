// Other people's public keys, remembered until the realtime link says that one may have changed.
import { toBase64, utf8 } from '../../core/pure/bytes'
import { importPublic } from '../../core/pure/open-sealed'

interface KnownKey { key: CryptoKey; kid: string }
const known = new Map<number | string, KnownKey>()
/** Counts the forgetting, so that an answer that was under way meanwhile isn't remembered. */
let forgotten = 0

/** The short name of a public half; the server computes the same and so finds keys sealed for a replaced one. */
export async function kidOf(pub: string): Promise<string> {
  return toBase64(await crypto.subtle.digest('SHA-256', utf8(pub))).slice(0, 16)
}

export function knownKid(uid: number | string): string | undefined { return known.get(uid)?.kid }

/** A user's public key; null when there is none or it can't be had now. */
export async function peerPub(uid: number | string, fetch: (path: string) => Promise<unknown>): Promise<CryptoKey | null> {
  const remembered = known.get(uid)
  if (remembered) return remembered.key
  const asked = forgotten
  let answer: { pub?: string } | null | undefined
  try { answer = await fetch(`/e2ee/key/${uid}`) as typeof answer } catch { return null /* asked again at the next message */ }
  if (!answer?.pub) return null
  const [key, kid] = await Promise.all([importPublic(answer.pub), kidOf(answer.pub)])
  if (asked === forgotten) known.set(uid, { key, kid })
  return key
}

export async function importPubKey(pub: string): Promise<CryptoKey | null> {
  try { return await importPublic(pub) } catch { return null /* not a key */ }
}

export function forgetPub(uid: number | string): void {
  forgotten++
  known.delete(Number(uid))
  known.delete(String(uid))
}

export function forgetAllPubs(): void {
  forgotten++
  known.clear()
}
