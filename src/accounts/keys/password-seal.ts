// The older seal of the account key: straight under the password, exactly as typed.
import { fromBase64, randomBytes, toBase64, utf8, type Bytes } from '../../core/pure/bytes'
import { aesKey, openWith, sealWith } from './aes'

async function passwordKey(password: string, salt: Bytes): Promise<CryptoKey> {
  const secret = await crypto.subtle.importKey('raw', utf8(password), 'PBKDF2', false, ['deriveBits'])
  return aesKey(
    await crypto.subtle.deriveBits({ name: 'PBKDF2', hash: 'SHA-256', salt, iterations: 250_000 }, secret, 256),
  )
}

export async function sealUnderPassword(jwk: JsonWebKey, password: string): Promise<string> {
  const salt = randomBytes(16)
  const { iv, sealed } = await sealWith(await passwordKey(password, salt), utf8(JSON.stringify(jwk)))
  return JSON.stringify({ s: toBase64(salt), i: iv, c: sealed })
}

/** Throws when the password is another one or the copy is damaged. */
export async function openUnderPassword(blob: string, password: string): Promise<JsonWebKey> {
  const { s, i, c } = JSON.parse(blob) as { s: string; i: string; c: string }
  return JSON.parse(await openWith(await passwordKey(password, fromBase64(s)), i, c)) as JsonWebKey
}
