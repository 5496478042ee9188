// Gifts of money: one for signing up, one for whoever brought a friend who then pays.
import { byUsername, everybody, onSignUp, signedIn, type Account } from '../accounts/accounts'
import { api } from '../ground/api'
import { attempt, perAddress } from '../ground/attempts'
import { enter, onEntry } from './ledger'
import { tell } from '../ground/realtime'
import { amount, declareSettings, setting } from '../ground/settings'
import { table } from '../ground/state'

declareSettings({ referral_reward: '0', referral_msg: '', bonuses_per_day: '' })

/** What each invited person brought their inviter, once they had paid for the first time. */
const brought = table('referrals', (): Record<number, number> => ({}))

export const codeOf = (account: Account): string => String(account.public_id)

onSignUp.push((account, from) => {
  // Invitations out of the address book carry the inviter's username.
  const named = inviterOf(account) ? undefined : byUsername(account.referral)
  if (named) account.referral = codeOf(named)
  const bonus = amount('signup_bonus')
  if (bonus && isLeft(from)) enter(account, 'signup', bonus)
})

/** Whoever makes accounts by the dozen does it for the gift. They still come in: behind the same address sit other people. */
function isLeft(from: string): boolean {
  try {
    attempt({ [`bonus:${from}`]: perAddress('bonuses_per_day', 20) }, 24 * 60)
    return true
  } catch {
    return false
  }
}

// Money comes into a wallet by top-ups or as a gift, and given money pays no reward, whatever is bought from it. So the first top-up counts.
onEntry.push((account, { kind }) => {
  if (kind !== 'topup' || !account.referral || account.id in brought) return
  const inviter = inviterOf(account)
  const reward = inviter ? amount('referral_reward') : 0
  brought[account.id] = reward
  if (!inviter || !reward) return
  enter(inviter, 'referral', reward, account.display_name)
  // The next start celebrates; here only the balance changes.
  tell(inviter.id, 'wallet:updated', { amount: 0 })
})

export function inviterOf({ referral, id }: Account): Account | undefined {
  return referral ? everybody().find(other => codeOf(other) === referral && other.id !== id) : undefined
}

export interface Invitee {
  name: string
  username: string
  at: number
  status: 'active' | 'banned'
  reward: number
}
/** Newest first. */
export function inviteesOf(me: Account): Invitee[] {
  return everybody()
    .filter(account => account.referral === codeOf(me) && account !== me)
    .reverse()
    .map(({ id, display_name: name, username, created_at: at, banned }) => ({
      name,
      username,
      at,
      status: banned ? 'banned' : 'active',
      reward: brought[id] ?? 0,
    }))
}

api.get('/referral', c => {
  const { me } = signedIn(c)
  const invitees = inviteesOf(me)
  return c.json({
    code: codeOf(me),
    app_name: setting('app_name'),
    msg: setting('referral_msg'),
    bonus: amount('signup_bonus'),
    reward: amount('referral_reward'),
    count: invitees.length,
    earned: invitees.reduce((sum, { reward }) => sum + reward, 0),
    invitees,
  })
})
