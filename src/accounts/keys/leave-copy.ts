// Leaves the server a copy of the account's key, sealed under the password, when the registration couldn't.
import { Explained } from '../../core/failures'
import { rePush, syncInhousePush } from '../../core/frame/push'
import { api, ApiError } from '../../core/net/api'
import { authToken, setAuthToken } from '../../core/net/origins'
import { ACCOUNTS } from '../../core/net/roster'
import { NATIVE } from '../../core/shell'
import { S } from '../../core/state'
import { E2EE } from './e2ee'
import { keyToSeal } from './key-events'
import { KG } from './key-guard'
import { sealChecked } from './seal-checked'
import { logIn } from '../sign-in/log-in'
import { ownName, sureAuthParams } from '../sign-in/login-proof'

export async function leaveCopy(password: string): Promise<void> {
  const username = await ownName()
  await proveIt(username, password)
  const { salt } = await sureAuthParams(username)
  const key = await keyToSeal()
  if (!key) throw new Explained('کلید روی این دستگاه باز نیست')
  if (!salt) {
    if (!(await E2EE.rewrap(password, api))) throw new Explained('انجام نشد — دوباره امتحان کن')
    return
  }
  const { authProof, kek } = await KG.fromPassword(password, salt)
  const wrapped = await sealChecked(kek, key)
  await api('/auth/upgrade', { method: 'POST', body: { auth: authProof, wrapped } })
}

/** A copy under a mistyped password would open nowhere, and only a sign-in tells whether it is the account's. */
async function proveIt(username: string, password: string): Promise<void> {
  const before = authToken()
  try {
    const { token = '' } = await logIn(username, password)
    setAuthToken(token)
    ACCOUNTS.remember(S.me, authToken())
  } catch (failure) {
    // The second step is asked for only after the right password.
    if (!(failure instanceof ApiError && failure.need2fa)) throw failure
    return
  }
  // The server drops the pushes of the login that ends now.
  rePush()
  syncInhousePush()
  // A browser's new cookie has taken the old one's place; the shell has two logins now.
  if (NATIVE)
    api('/logout', { method: 'POST', headers: { Authorization: `Bearer ${before}` } }).catch(() => {
      /* it ends by itself when nobody uses it */
    })
}
