import { accountOf } from '../accounts/accounts'
import { newcomer, type Newcomer } from '../ground/trial'

/** Somebody new who belongs to the staff. */
export async function staff(username: string): Promise<Newcomer> {
  const one = await newcomer(username)
  accountOf(one.user.id)!.role = 'admin'
  return one
}
