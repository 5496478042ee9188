// Seals many texts for the same readers with their real keys. The readers' copies are made once, which takes nearly all of the time.
import { aesKey, sealWith } from '../../src/accounts/keys/aes'
import { encryptFor } from '../../src/accounts/sealing/envelope'
import { mintIdentity } from '../../src/accounts/keys/identity-key'
import { kidOf } from '../../src/accounts/keys/public-keys'
import { utf8 } from '../../src/core/pure/bytes'
import { importPrivate, importPublic, openContentKey } from '../../src/core/pure/open-sealed'
import { keyOf } from '../accounts/keys'
import type { StoredMessage } from './message-records'

export type Seal = (words: string) => Promise<Pick<StoredMessage, 'enc' | 'text' | 'keys'>>

/** People without a key are left out, as their friends' devices would have done. */
export async function sealFor(people: readonly number[]): Promise<Seal> {
  const readers = await Promise.all(
    people
      .filter(id => keyOf(id).pub)
      .map(async userId => {
        const pub = keyOf(userId).pub!
        return { userId, pubKey: await importPublic(pub), kid: await kidOf(pub) }
      }),
  )
  // The sealing function doesn't give the content key away. One more reader, whose private key is known here, brings it back.
  const nobody = await mintIdentity()
  const { keys } = await encryptFor('', [...readers, { userId: 0, pubKey: await importPublic(nobody.pub) }])
  const shared = await openContentKey(keys.pop()!.payload, [await importPrivate(nobody.jwk)], true)
  const key = await aesKey(await crypto.subtle.exportKey('raw', shared))
  const copies = Object.fromEntries(keys.map(({ user_id, payload, kid }) => [user_id, { payload, kid }]))
  return async words => {
    const { iv, sealed } = await sealWith(key, utf8(words))
    return { enc: 1, text: JSON.stringify({ iv, ct: sealed }), keys: copies }
  }
}
