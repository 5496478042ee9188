import { KG } from './key-guard'

/** Seals the account key and opens the result again: a sealed copy that doesn't open is worse than none. */
export async function sealChecked(kek: CryptoKey, jwk: JsonWebKey): Promise<string> {
  const sealed = await KG.wrap(kek, jwk)
  if (!jwk.d || (await KG.unwrap(kek, sealed)).d !== jwk.d) throw new Error('the sealed key does not open')
  return sealed
}
