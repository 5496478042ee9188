// Opening a sealed text: the page does it with messages, the background worker with push previews.
import { fromBase64, fromUtf8 } from './bytes'

/** A text sealed with a content key, as it travels. */
export interface SealedBody {
  iv: string
  ct: string
}
/** One reader's copy of the content key. */
export interface WrappedContentKey {
  eph: string
  iv: string
  wk: string
}

export const CURVE = { name: 'ECDH', namedCurve: 'P-256' }

export const record = <T>(value: string | T): T => (typeof value === 'string' ? (JSON.parse(value) as T) : value)

export function importPrivate(jwk: JsonWebKey): Promise<CryptoKey> {
  // Other members of a stored key (its operations, its former use) would narrow what the platform lets it do.
  const { kty, crv, x, y, d } = jwk
  return crypto.subtle.importKey('jwk', { kty, crv, x, y, d }, CURVE, false, ['deriveKey', 'deriveBits'])
}

/** A public half in its text form; throws when it isn't one. */
export function importPublic(pub: string): Promise<CryptoKey> {
  return crypto.subtle.importKey('spki', fromBase64(pub), CURVE, false, [])
}

/** The content key, opened by the first of these private keys that it was wrapped for. */
export async function openContentKey(
  wrapped: string | WrappedContentKey,
  privateKeys: readonly CryptoKey[],
  extractable = false,
): Promise<CryptoKey> {
  if (!privateKeys.length) throw new Error('no-key')
  let failure: unknown
  const { eph, iv, wk } = record(wrapped)
  const ephemeral = await importPublic(eph)
  for (const privateKey of privateKeys) {
    try {
      const wrapping = await crypto.subtle.deriveKey(
        { name: 'ECDH', public: ephemeral },
        privateKey,
        { name: 'AES-GCM', length: 256 },
        false,
        ['unwrapKey'],
      )
      return await crypto.subtle.unwrapKey(
        'raw',
        fromBase64(wk),
        wrapping,
        { name: 'AES-GCM', iv: fromBase64(iv) },
        'AES-GCM',
        extractable,
        ['decrypt'],
      )
    } catch (error) {
      failure = error /* wrapped for another key: the next one may open it */
    }
  }
  throw failure
}

export async function openSealedText(
  body: string | SealedBody,
  wrapped: string | WrappedContentKey,
  ...privateKeys: readonly CryptoKey[]
): Promise<string> {
  const contentKey = await openContentKey(wrapped, privateKeys)
  const { iv, ct } = record(body)
  return fromUtf8(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(iv) }, contentKey, fromBase64(ct)))
}
