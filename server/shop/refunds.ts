// Giving back the price of a service: the money returns to its owner's wallet, and the service ends.
import { accountOf, admin } from '../accounts/accounts'
import { api, Refusal } from '../ground/api'
import { bodyOf, idIn, maybe, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { push } from '../ground/push'
import { tell } from '../ground/realtime'
import { note, toman } from '../staff/log'
import { REPEAT_S } from '../staff/repeats'
import { enter, entriesOf } from './ledger'
import { clientOf, panelReady } from './panel'
import { allServices, needAsSeen, seen, type StoredService } from './services'

const isRefundable = ({ status, price }: StoredService): boolean =>
  price > 0 && status !== 'refunded' && status !== 'deleted'

/** By its number, else by its name on the panel, which may consist of digits too. */
function find(words: string): StoredService | undefined {
  const number = Number(words.replace(/^#/, ''))
  const name = words.toLowerCase()
  return (
    allServices().find(({ id }) => id === number) ?? allServices().find(({ email }) => email.toLowerCase() === name)
  )
}

api.get('/admin/services/find', c => {
  admin(c)
  const service = find((c.req.query('q') ?? '').trim())
  const owner = service && accountOf(service.user_id)
  if (!service || !owner) return c.json({})
  const { id, email, gb, days, price, status } = service
  const { username, display_name } = owner
  return c.json({
    service: {
      id,
      email,
      gb,
      days,
      price,
      status,
      user: { id: owner.id, username, display_name },
      closed: !!owner.closed,
      refundable: isRefundable(service),
      refunded: status === 'refunded',
    },
  })
})

api.post('/admin/services/:id/refund', async c => {
  admin(c)
  const number = idIn(c)
  const { amount, from } = await bodyOf(c, { amount: maybe(whole(1)), from: seen })
  await panelReady()
  const service = allServices().find(({ id }) => id === number)
  const owner = service && accountOf(service.user_id)
  if (!service || !owner) throw new Refusal('سرویس پیدا نشد', 404)
  // Asked for again because the answer got lost.
  const last = entriesOf(owner).find(({ kind, note: name }) => kind === 'refund' && name === service.email)
  if (
    service.status === 'refunded' &&
    last &&
    seconds() - last.created_at < REPEAT_S &&
    (amount ?? service.price) === last.amount
  )
    return c.json({ amount: last.amount })
  if (service.status === 'refunded') throw new Refusal('این سرویس قبلاً بازگردانده شده', 409)
  if (!isRefundable(service)) throw new Refusal('این سرویس قابلِ بازگشت نیست', 409)
  needAsSeen(service, from)
  const sum = amount ?? service.price
  if (sum > service.price) throw new Refusal('مبلغ باید بیشتر از صفر و حداکثر برابرِ مبلغِ خرید باشد')
  enter(owner, 'refund', sum, service.email)
  Object.assign(service, { status: 'refunded', auto_renew: false })
  const client = clientOf(service.id)
  if (client) client.enabled = false
  tell(owner.id, 'wallet:updated', { amount: 0 })
  push(owner.id, { title: 'پولِ سرویست برگشت', body: `${toman(sum)} به کیف پولت برگشت`, go: 'wallet' })
  note(c, 'admin.refund', {
    user: owner,
    target: service.email,
    text: `${toman(sum)} بابتِ سرویسِ ${service.email} پس گرفت`,
    cat: 'money',
  })
  return c.json({ amount: sum })
})
