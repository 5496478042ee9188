// Checking a password that the server, if all goes well, never sees.
import { KG } from '../../src/accounts/keys/key-guard'
import type { Account } from './accounts'
import { fits, slowHash } from '../ground/slow-hash'

export interface Credential {
  auth?: string
  password?: string
}

/**
 * Whether somebody knows an account's password: by the proof derived from it or, from a device that can't derive one,
 * by the password itself.
 */
export async function knowsPassword(account: Account | undefined, { auth, password }: Credential): Promise<boolean> {
  if (auth) return fits(auth, account?.proof)
  if (!account?.proof && account?.password) return fits(KG.norm(password), account.password)
  return fits((await KG.fromPassword(password ?? '', account?.salt ?? '')).authProof, account?.proof)
}

/** What the account keeps: once it has the proof, the password's own hash is gone for good. */
export async function credential({ auth, password }: Credential): Promise<Pick<Account, 'password' | 'proof'>> {
  const hash = await slowHash(auth ?? KG.norm(password))
  return auth ? { proof: hash, password: undefined } : { proof: undefined, password: hash }
}
