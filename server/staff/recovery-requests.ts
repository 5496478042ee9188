// Who has lost both the password and the recovery code, with what helps staff to tell whether it is really them.
import { admin } from '../accounts/accounts'
import { accountFor, decideHelp, requests, type HelpRequest } from '../accounts/password-help'
import { phoneNumber } from '../accounts/contact-book'
import { api, Refusal } from '../ground/api'
import { bodyOf, flag, idIn } from '../ground/checks'
import { servicesOf } from '../shop/services'
import { topupsOf } from '../shop/topups'
import { note } from './log'

/** Never the account's own number: whoever reads it could tell it to somebody who asks cleverly. */
function listed(request: HelpRequest): object {
  // The phone here is the one typed into the request. It is shown as phone_claimed, while the
  // account's own appears only as the yes or no of phone_matches.
  const { id, username, phone, note: words, at, dev_pub, ticket_hash } = request
  const account = accountFor(request)
  // The search stops at the first approved one, so what last_topup shows depends on the order in
  // which topupsOf lists them.
  const topup = account && topupsOf(account).find(({ status }) => status === 'approved')
  // A request may name no account: the typed username then stands in, phone_matches is false and
  // services is 0, so staff still see a complete row.
  return {
    id,
    user_id: account?.id,
    username: account?.username ?? username,
    display_name: account?.display_name ?? '',
    created_at: at,
    no_account: !account,
    phone_matches: !!account && phoneNumber(phone) === account.phone,
    auto: !!dev_pub && !!ticket_hash,
    phone_claimed: phone,
    joined: account?.created_at,
    services: account ? servicesOf(account).length : 0,
    last_topup: topup ? { amount: topup.amount, created_at: topup.created_at } : null,
    note: words,
  }
}

api.get('/admin/recovery-requests', c => {
  admin(c)
  return c.json({
    requests: requests()
      .filter(({ status }) => status === 'open')
      .map(listed),
  })
})

api.post('/admin/recovery-requests/:id', async c => {
  admin(c)
  const number = idIn(c)
  const { approve } = await bodyOf(c, { approve: flag })
  // Looks among settled requests too, not just the open ones listed above, so a repeated decision
  // reaches decideHelp instead of a 404.
  const request = requests().find(({ id }) => id === number)
  if (!request) throw new Refusal('این درخواست دیگر نیست', 404)
  const account = accountFor(request)
  // Read before decideHelp, which may change the status. It keeps a repeated decision from being
  // logged twice.
  const isNew = request.status === 'open'
  const decision = await decideHelp(request, approve)
  if (account && isNew)
    note(c, 'auth.recovery_review', {
      user: account,
      target: account.username,
      text: approve ? 'بازیابیِ رمزش تأیید شد' : 'بازیابیِ رمزش رد شد',
    })
  return c.json(decision)
})
