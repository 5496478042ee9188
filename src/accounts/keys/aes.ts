// AES-256-GCM as every sealed form of an account uses it: a fresh 12-byte IV, the tag at the end, base64 outside.
import { fromBase64, fromUtf8, randomBytes, toBase64, type Bytes } from '../../core/pure/bytes'

export function aesKey(raw: ArrayBuffer | Bytes): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt', 'decrypt'])
}

export async function sealWith(key: CryptoKey, data: ArrayBuffer | Bytes): Promise<{ iv: string; sealed: string }> {
  const iv = randomBytes(12)
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, data)
  return { iv: toBase64(iv), sealed: toBase64(sealed) }
}

/** The text under a seal; throws when the key or a single bit is wrong. */
export async function openWith(key: CryptoKey, iv: string, sealed: string): Promise<string> {
  return fromUtf8(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(iv) }, key, fromBase64(sealed)))
}
