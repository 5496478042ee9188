import { Explained } from '../../core/failures'
import { rePush } from '../../core/frame/push'
import { api, ApiError } from '../../core/net/api'
import { saidNo } from '../../core/net/purchases'
import { S } from '../../core/state'
import { e2eeSetup, upgradeAccount } from '../keys/account-key'
import { E2EE } from '../keys/e2ee'
import { keyToSeal } from '../keys/key-events'
import { KG } from '../keys/key-guard'
import { ownName, sureAuthParams } from './login-proof'
import { sealChecked } from '../keys/seal-checked'
import { openKeyWith, unlockWithPassword } from '../keys/unlock'

/**
 * The password also seals the account key, so both change in one request: otherwise a new device could sign in and read
 * nothing.
 */
export async function changePassword(current: string, password: string): Promise<void> {
  const wasOpen = E2EE.ready()
  const { moved, ...proofs } = await proofsOf(current, password)
  // Whatever can be proved needs no password: the server would open the history with it.
  const next = proofs.auth ?? password
  const change = (current: string, cur_auth = proofs.cur_auth): Promise<unknown> =>
    api('/me/password', { method: 'POST', body: { ...proofs, current, password: next, ...(cur_auth && { cur_auth }) } })
  try {
    await change((moved && proofs.cur_auth) || current)
  } catch (failure) {
    unsure ||= failure instanceof ApiError && (!failure.status || failure.status >= 500)
    // Over a connection that breaks, browsers send it once more by themselves: then "wrong" is the answer to that.
    if (!unsure && (failure as ApiError).status !== 403) throw failure
    // Where only the answer got lost, the new password is in force already and can be changed into itself.
    await change(next, proofs.auth).catch((second: unknown) => {
      // Only a refusal says that the earlier one still holds.
      throw saidNo(second) ? failure : new Explained('معلوم نشد رمزت عوض شد یا نه — اینترنت را چک کن و دوباره بزن')
    })
  }
  unsure = false
  // The server drops the pushes of every login that it can't tie to the new password.
  rePush()
  if (!wasOpen || S.e2eeReady === false) {
    // Its copy may not have come in time to be sealed anew: then the earlier password alone opens it.
    if (!E2EE.ready() && (await unlockWithPassword(current)) === 'ok') await upgradeAccount(password)
    await e2eeSetup()
  }
}

/** A change is out, and nobody knows whether the server made it. */
let unsure = false

interface Proofs {
  /** The server knows the current password by its proof. */
  moved?: boolean
  cur_auth?: string
  auth?: string
  wrapped?: string
}

async function proofsOf(current: string, password: string): Promise<Proofs> {
  if (!KG.supported) return {}
  const { salt, ver = 1 } = await sureAuthParams(await ownName())
  if (!salt) return {}
  const proofs: Proofs = { moved: ver >= 2 }
  const mustSeal = E2EE.ready()
  try {
    proofs.cur_auth = (await KG.fromPassword(current, salt)).authProof
    const { authProof, kek } = await KG.fromPassword(password, salt)
    proofs.auth = authProof
    let key = (await keyToSeal()) ?? (await openKeyWith(current, salt))
    if (!key) {
      // Without an answer nobody knows whether there is a copy to seal anew.
      await api('/e2ee/me')
      key = await openKeyWith(current, salt)
    }
    if (key) proofs.wrapped = await sealChecked(kek, key)
  } catch (reason) {
    if (reason instanceof Explained) throw reason
    console.warn('[auth] re-wrap on password change skipped:', (reason as Error).message)
  }
  if ((mustSeal && !proofs.wrapped) || (proofs.moved && !proofs.auth))
    throw new Explained('بستنِ دوبارهٔ کلید ناموفق بود')
  return proofs
}
