// People's public keys: read from the text in which they travel, and named by it.
import { toBase64, utf8 } from '../../core/pure/bytes'
import { importPublic } from '../../core/pure/open-sealed'

/** The short name of a public half; the server computes the same and so finds keys sealed for a replaced one. */
export async function kidOf(pub: string): Promise<string> {
  return toBase64(await crypto.subtle.digest('SHA-256', utf8(pub))).slice(0, 16)
}

export async function importPubKey(pub: string): Promise<CryptoKey | null> {
  try {
    return await importPublic(pub)
  } catch {
    return null /* not a key */
  }
}
