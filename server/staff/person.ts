// A person's file, and who is online.
import { accountOf, admin, type Account } from '../accounts/accounts'
import { clientState } from '../accounts/client-state'
import { sessionsOf } from '../accounts/sessions'
import { net } from '../accounts/whereabouts'
import { api } from '../ground/api'
import { devicesOf } from '../ground/push'
import { onlineNow } from '../ground/realtime'
import { earned, entriesOf } from '../shop/ledger'
import { inviteesOf, inviterOf } from '../shop/rewards'
import { servicesOf } from '../shop/services'
import { limitsOf } from '../shop/staff-pro'
import { ticketsOf } from '../shop/tickets'
import { personIn } from './people'

/** What somebody has paid for goods, and what came into their wallet for it. */
export function sumsOf(person: Account): { spent: number; topped: number } {
  // Only topup entries count as topped, so a sum that staff added through adjust is left out of
  // it.
  const entries = entriesOf(person)
  const topped = entries.reduce((sum, { kind, amount }) => (kind === 'topup' ? sum + amount : sum), 0)
  return { spent: earned(entries), topped }
}

api.get('/admin/users/:id/detail', c => {
  admin(c)
  const person = personIn(c)
  // Deleted services are dropped once here, so the list and both counts below agree: with two
  // active, one ended and one deleted, services_active is 2 and services_total is 3.
  const services = servicesOf(person).filter(({ status }) => status !== 'deleted')
  const tickets = ticketsOf(person)
  const inviter = inviterOf(person)
  // The null defaults keep both keys in the answer, since JSON leaves out a property that is
  // undefined.
  const {
    id,
    username,
    display_name,
    avatar,
    phone,
    role,
    banned,
    wallet_balance,
    created_at,
    last_seen,
    reseller_discount = null,
    parent_id = null,
  } = person
  // Fields are picked one by one because the account also holds password, proof and second_factor,
  // which spreading it would send along. Sessions are narrowed in the same way. A new account
  // field reaches the page only when added here.
  return c.json({
    user: {
      id,
      username,
      display_name,
      avatar,
      phone,
      role,
      status: banned ? 'banned' : 'active',
      wallet_balance,
      created_at,
      last_seen,
      reseller_discount,
      parent_id,
    },
    stats: {
      ...sumsOf(person),
      services_active: services.filter(({ status }) => status === 'active').length,
      services_total: services.length,
      tickets_open: tickets.filter(({ status }) => status === 'open').length,
    },
    limits: limitsOf(person),
    online: onlineNow().includes(id),
    client: { ...clientState(id), net: clientState(id) ? net() : '' },
    push: devicesOf(id),
    services,
    tx: entriesOf(person),
    tickets,
    referred_by: inviter ? { name: inviter.display_name, username: inviter.username } : null,
    invited: inviteesOf(person),
    sessions: sessionsOf(id).map(({ device, ip, last_active }) => ({ device, ip, last_active })),
  })
})

api.get('/admin/online', c => {
  admin(c)
  const online = onlineNow()
    .flatMap(id => accountOf(id) ?? [])
    .map(({ id, username, display_name, avatar, role }) => ({ id, username, display_name, avatar, role }))
  // Counts the accounts that were found, not the ids: an id without an account became an empty
  // array in flatMap and vanished.
  return c.json({ online, count: online.length })
})
