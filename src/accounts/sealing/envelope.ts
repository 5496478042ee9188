// Sealing and opening: a text once under a fresh content key, that key once for each reader.
import { inBatches } from '../../core/batches'
import { randomBytes, toBase64, utf8 } from '../../core/pure/bytes'
import {
  CURVE,
  importPublic,
  openContentKey,
  openSealedText,
  type SealedBody,
  type WrappedContentKey,
} from '../../core/pure/open-sealed'
import { sealWith } from '../keys/aes'
import { privateKeys } from '../keys/custody'
import { kidOf } from '../keys/public-keys'
import type { RecipientKey, SealedEnvelope } from '../types'

export interface Recipient {
  userId: number
  pubKey: CryptoKey
  kid?: string
}

/** One reader's copy of a content key, under an exchange with a pair made for this copy alone. */
async function wrapContentKey(contentKey: CryptoKey, reader: CryptoKey): Promise<string> {
  const pair = await crypto.subtle.generateKey(CURVE, false, ['deriveKey'])
  const [spki, wrapping] = await Promise.all([
    crypto.subtle.exportKey('spki', pair.publicKey),
    crypto.subtle.deriveKey(
      { name: 'ECDH', public: reader },
      pair.privateKey,
      { name: 'AES-GCM', length: 256 },
      false,
      ['wrapKey'],
    ),
  ])
  const iv = randomBytes(12)
  const wrapped = await crypto.subtle.wrapKey('raw', contentKey, wrapping, { name: 'AES-GCM', iv })
  return JSON.stringify({ eph: toBase64(spki), iv: toBase64(iv), wk: toBase64(wrapped) } satisfies WrappedContentKey)
}

/** Seals a text for its readers, in their order. Throws rather than let it go out open. */
export async function encryptFor(text: string, recipients: readonly Recipient[]): Promise<SealedEnvelope> {
  const contentKey = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, true, ['encrypt'])
  const { iv, sealed } = await sealWith(contentKey, utf8(text))
  const keys = await inBatches(recipients, async ({ userId, pubKey, kid }): Promise<RecipientKey> => {
    return { user_id: userId, payload: await wrapContentKey(contentKey, pubKey), ...(kid && { kid }) }
  })
  return { body: JSON.stringify({ iv, ct: sealed } satisfies SealedBody), keys }
}

/** Opens with the current key or an older one; throws "no-key" when this device holds none. */
export function decrypt(body: string | SealedBody, payload: string | WrappedContentKey): Promise<string> {
  return openSealedText(body, payload, ...privateKeys())
}

/** Seals a message's content key again for a reader whose key has changed; the message itself stays as it is. */
export async function rewrapFor(
  ownPayload: string | WrappedContentKey,
  recipientPub: string,
): Promise<{ payload: string; kid: string }> {
  const contentKey = await openContentKey(ownPayload, privateKeys(), true)
  return { payload: await wrapContentKey(contentKey, await importPublic(recipientPub)), kid: await kidOf(recipientPub) }
}
