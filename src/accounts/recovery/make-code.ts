// The recovery code is made here, shown once and never sent.
import { readState } from './recovery-code'
import { Explained } from '../../core/failures'
import { api, ApiError } from '../../core/net/api'
import { randomBytes, toBase64 } from '../../core/pure/bytes'
import { S } from '../../core/state'
import { keyToSeal } from '../keys/key-events'
import { KG } from '../keys/key-guard'
import { sealChecked } from '../keys/seal-checked'
import { asOwner } from '../sign-in/as-owner'

interface NewCode {
  code: string
  /** The private key that it opens. */
  opens?: string
  sealed: { wrapped: string; rc_salt: string; rc_auth: string }
}

/** Made, and nobody has seen it yet. The server may hold it though no answer came: the next try sends the same one. */
let unseen: NewCode | undefined

/** Makes the account's code, in place of any earlier one. */
export async function rcMake(): Promise<string> {
  const key = await keyToSeal()
  if (!key) throw new Explained('کلید در دسترس نیست')
  if (unseen?.opens !== key.d) unseen = await newCode(key)
  const { code, sealed } = unseen!
  await asOwner(proof => keep({ ...sealed, ...proof }))
  unseen = undefined
  S._rc = { has: true, confirmed: false }
  return code
}

async function newCode(key: JsonWebKey): Promise<NewCode> {
  const code = KG.makeCode()
  const rc_salt = toBase64(randomBytes(16))
  const { auth, kek } = await KG.fromCode(code, rc_salt)
  const wrapped = await sealChecked(kek, key).catch(() => {
    throw new Explained('بررسی ناموفق')
  })
  return { code, opens: key.d, sealed: { wrapped, rc_salt, rc_auth: auth } }
}

async function keep(body: NewCode['sealed']): Promise<void> {
  try {
    await api('/e2ee/recovery-code', { method: 'POST', body })
  } catch (failure) {
    // Only the answer may have got lost. The earlier code is gone then, and nobody would know the new one.
    const unsure = failure instanceof ApiError && (!failure.status || failure.status >= 500)
    const kept = unsure ? await readState().catch(() => undefined) : undefined
    if (kept?.blob !== body.wrapped) throw failure
  }
}
