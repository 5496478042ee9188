import { wordsOf } from '../../core/failures'
import { api, ApiError } from '../../core/net/api'
import { S, signedIn } from '../../core/state'
import { E2EE } from './e2ee'
import { e2kForget } from './key-answers'
import { KG } from './key-guard'
import { keyOpened } from './key-opened'
import { authParams, ownName } from '../sign-in/login-proof'
import { sealChecked } from './seal-checked'
import type { AccountCopies } from './unlock'

const SAY = {
  unsupported: 'این دستگاه پشتیبانی نمی‌کند',
  unreached: 'به سرور نرسیدیم — اینترنت را چک کن و دوباره بزن',
  signInAgain: 'یک بار از حساب خارج شو و دوباره وارد شو، بعد دوباره امتحان کن',
  notMade: 'ساختِ کلید ناموفق بود — دوباره امتحان کن',
  notStored: 'کلید روی این دستگاه ذخیره نشد — دوباره امتحان کن',
  failed: 'انجام نشد — دوباره امتحان کن',
}

/**
 * Gives the account a new key, for somebody who can't open the old one any more. Answers "ok" or the words to show.
 * The account has the new key before this device takes it over, so a refusal changes nothing.
 */
export async function startFreshKey(password: string): Promise<string> {
  if (!signedIn() || !KG.supported || !E2EE.supported()) return SAY.unsupported
  const { id } = S.me!
  const params = await authParams(await ownName())
  if (!params) return SAY.unreached
  // Without a proof the server can't check the password; signing in again gives the account one.
  if (!params.salt || (params.ver ?? 1) < 2) return SAY.signInAgain

  const { authProof, kek } = await KG.fromPassword(password, params.salt)
  const { pub, jwk } = await E2EE.mintIdentity()
  const sealed = await sealChecked(kek, jwk).catch(() => null)
  if (!sealed) return SAY.notMade

  S._rotating = true
  try {
    const refusal = await swapKey({ auth: authProof, pub, priv_v2: sealed })
    if (refusal) return refusal
    if (S.me?.id !== id || !(await E2EE.adoptPriv(jwk, pub, id))) return SAY.notStored
    await e2kForget(id)
  } finally {
    S._rotating = false
  }
  keyOpened()
  return 'ok'
}

/** Nothing, or why the account keeps its key. */
async function swapKey(body: { auth: string; pub: string; priv_v2: string }): Promise<string | null> {
  try {
    await api('/e2ee/rotate', { method: 'POST', body })
    return null
  } catch (reason) {
    const status = reason instanceof ApiError ? reason.status : undefined
    // The swap may have landed and only its answer was lost: asking again would make yet another key.
    const unsure = !status || status >= 500
    const account = unsure ? await api<AccountCopies>('/e2ee/me').catch(() => undefined) : undefined
    return account?.pub === body.pub ? null : wordsOf(reason, SAY.failed)
  }
}
