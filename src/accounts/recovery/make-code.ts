// The recovery code is made here, shown once and never sent.
import { readState } from './recovery-code'
import { Explained } from '../../core/failures'
import { api, ApiError } from '../../core/net/api'
import { randomBytes, toBase64 } from '../../core/pure/bytes'
import { S } from '../../core/state'
import { keyToSeal } from '../keys/key-events'
import { KG } from '../keys/key-guard'
import { sealChecked } from '../keys/seal-checked'

/** Makes the account's code, in place of any earlier one. */
export async function rcMake(): Promise<string> {
  const code = KG.makeCode()
  const rc_salt = toBase64(randomBytes(16))
  const { auth, kek } = await KG.fromCode(code, rc_salt)
  const key = await keyToSeal()
  if (!key) throw new Explained('کلید در دسترس نیست')
  const wrapped = await sealChecked(kek, key).catch(() => {
    throw new Explained('بررسی ناموفق')
  })
  try {
    await api('/e2ee/recovery-code', { method: 'POST', body: { wrapped, rc_salt, rc_auth: auth } })
  } catch (failure) {
    // Only the answer may have got lost. The earlier code is gone then, and nobody would know the new one.
    const unsure = failure instanceof ApiError && (!failure.status || failure.status >= 500)
    const kept = unsure ? await readState().catch(() => undefined) : undefined
    if (kept?.blob !== wrapped) throw failure
  }
  S._rc = { has: true, confirmed: false }
  return code
}
