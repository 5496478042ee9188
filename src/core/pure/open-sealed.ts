// Opening a sealed text: the page does it with messages, the background worker with push previews.
import { fromBase64, fromUtf8 } from './bytes'

/** A text sealed with a content key, as it travels. */
export interface SealedBody { iv: string; ct: string }
/** One reader's copy of the content key. */
export interface WrappedContentKey { eph: string; iv: string; wk: string }

export const CURVE = { name: 'ECDH', namedCurve: 'P-256' }

export const record = <T>(value: string | T): T => typeof value === 'string' ? JSON.parse(value) as T : value

export async function importPrivate(jwk: JsonWebKey): Promise<CryptoKey> {
  // Other members of a stored key (its operations, its former use) would narrow what the platform lets it do.
  const { kty, crv, x, y, d } = jwk
  return crypto.subtle.importKey('jwk', { kty, crv, x, y, d }, CURVE, false, ['deriveKey', 'deriveBits'])
}

/** A public half in its text form; throws when it isn't one. */
export async function importPublic(pub: string): Promise<CryptoKey> {
  return crypto.subtle.importKey('spki', fromBase64(pub), CURVE, true, [])
}

/** The raw content key, opened by the first of these private keys that it was wrapped for. */
export async function openContentKey(wrapped: string | WrappedContentKey, privateKeys: readonly CryptoKey[]): Promise<ArrayBuffer> {
  let failure: unknown = new Error('no-key')
  if (!privateKeys.length) throw failure
  const { eph, iv, wk } = record(wrapped)
  const ephemeral = await importPublic(eph)
  for (const privateKey of privateKeys) {
    try {
      const wrapping = await crypto.subtle.deriveKey({ name: 'ECDH', public: ephemeral }, privateKey, { name: 'AES-GCM', length: 256 }, false, ['decrypt'])
      return await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(iv) }, wrapping, fromBase64(wk))
    } catch (error) { failure = error /* sealed for another key: the next one may open it */ }
  }
  throw failure
}

export async function openBody(body: string | SealedBody, contentKey: ArrayBuffer): Promise<string> {
  const { iv, ct } = record(body)
  const key = await crypto.subtle.importKey('raw', contentKey, 'AES-GCM', false, ['decrypt'])
  return fromUtf8(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(iv) }, key, fromBase64(ct)))
}

export async function openSealedText(body: string | SealedBody, wrapped: string | WrappedContentKey, privateKey: CryptoKey): Promise<string> {
  return openBody(body, await openContentKey(wrapped, [privateKey]))
}
