// Accounts that staff have closed, and how they are wiped for good.
import { accountOf, admin, closedAccounts, onWipe, type Account } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, idIn, maybe } from '../ground/checks'
import { entriesOf } from '../shop/ledger'
import { servicesOf } from '../shop/services'
import { topupsOf } from '../shop/topups'
import { note } from './log'
import { sumsOf } from './person'

/** What the books would lose. */
interface Footprint {
  clean: boolean
  wallet_tx: number
  services: number
  topups: number
  spent: number
}
function footprint(account: Account): Footprint {
  const wallet_tx = entriesOf(account).length
  const services = servicesOf(account).length
  const topups = topupsOf(account).length
  return { clean: !wallet_tx && !services && !topups, wallet_tx, services, topups, spent: sumsOf(account).spent }
}

api.get('/admin/users/deleted', c => {
  admin(c)
  return c.json({
    users: closedAccounts()
      .flatMap(account =>
        account.closed!.username ? { id: account.id, ...account.closed, footprint: footprint(account) } : [],
      )
      .reverse(),
  })
})

api.post('/admin/users/:id/purge', async c => {
  admin(c)
  const account = accountOf(idIn(c))
  const { confirm_financial } = await bodyOf(c, { confirm_financial: maybe(flag) })
  if (!account?.closed) throw new Refusal('فقط حسابِ حذف‌شده کامل پاک می‌شود', 409)
  // When the request is repeated after a lost answer, nothing is left to wipe.
  if (!account.closed.username) return done(c)
  if (!confirm_financial && !footprint(account).clean)
    throw new Refusal('این حساب سابقهٔ مالی دارد — فهرست را دوباره باز کن', 409)
  note(c, 'admin.user_purge', { target: account.id })
  // Chats still refer to somebody who was there: an empty record stays.
  Object.assign(account, { closed: {}, wallet_balance: 0, referral: '' })
  for (const told of onWipe) told(account)
  return done(c)
})
