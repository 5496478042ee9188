// The account's lasting key pair and the forms in which its halves are stored and sent.
import { toBase64 } from '../../core/pure/bytes'
import { CURVE, importPrivate } from '../../core/pure/open-sealed'

/** A private key ready for use, beside the form in which it is kept and sealed. */
export interface HeldKey {
  key: CryptoKey
  jwk: JsonWebKey
}

export async function holdKey({ x, y, d }: JsonWebKey): Promise<HeldKey> {
  const jwk = { kty: 'EC', crv: 'P-256', x, y, d, ext: true, key_ops: ['deriveKey', 'deriveBits'] }
  return { key: await importPrivate(jwk), jwk }
}

/** The public half that belongs to a private key, as text: two halves are compared so. */
export async function publicHalf({ kty, crv, x, y }: JsonWebKey): Promise<string> {
  const key = await crypto.subtle.importKey('jwk', { kty, crv, x, y, ext: true }, CURVE, true, [])
  return toBase64(await crypto.subtle.exportKey('spki', key))
}

/** A fresh pair that nobody holds yet: it is adopted only once the server has its public half. */
export async function mintIdentity(): Promise<{ pub: string; jwk: JsonWebKey }> {
  const pair = await crypto.subtle.generateKey(CURVE, true, ['deriveKey', 'deriveBits'])
  const [spki, jwk] = await Promise.all([
    crypto.subtle.exportKey('spki', pair.publicKey),
    crypto.subtle.exportKey('jwk', pair.privateKey),
  ])
  return { pub: toBase64(spki), jwk }
}
