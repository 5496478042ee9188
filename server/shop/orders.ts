// Buying a service: a ready plan or a size of one's own, priced here and nowhere else.
import type { Account } from '../accounts/accounts'
import { api, Refusal } from '../ground/api'
import { bodyOf, id, maybe, oneOf, text, whole, type Read } from '../ground/checks'
import { discountOn } from './discounts'
import { enter } from './ledger'
import { panelReady } from './panel'
import { panelFor } from './panels'
import { openShelf, planFor } from './plans'
import { customPrice, KINDS, payable, pricing, sizeName } from './pricing'
import { asShown, buyer, purchase, sell } from './purchases'
import { recordSale } from './sales'
import { addService, checkNew, type Size } from './services'
import { isOn } from '../ground/settings'
import { note, toman } from '../staff/log'

const wish = { plan_id: maybe(id), service_type: maybe(oneOf(...KINDS)), gb: maybe(whole()), days: maybe(whole()) }
interface Goods extends Size {
  title: string
  plan_id?: number
}

/** What somebody asks for, at today's price for them. */
export function goodsFor(me: Account, { plan_id, service_type, gb = 0, days = 0 }: Partial<Read<typeof wish>>): Goods {
  if (plan_id) {
    const { title, ...plan } = planFor(me, plan_id)
    return {
      plan_id,
      title,
      service_type: plan.service_type,
      gb: plan.gb,
      days: plan.days,
      price: payable(plan.price),
      panel_id: panelFor(plan.service_type, plan.panel_id),
    }
  }
  const { gb_min, gb_max, gb_step, days: choices } = pricing().builder
  const offered =
    gb >= gb_min && gb <= gb_max && (gb === gb_max || (gb - gb_min) % gb_step === 0) && choices.includes(days)
  if (!service_type || !isOn('custom_order_enabled') || !offered)
    throw new Refusal('این حجم و مدت فروخته نمی‌شود — فروشگاه را دوباره باز کن', 409)
  openShelf(service_type, me)
  return {
    title: sizeName(gb, days),
    service_type,
    gb,
    days,
    price: payable(customPrice(service_type, gb, days, me)),
    panel_id: panelFor(service_type),
  }
}

api.post('/discounts/check', async c => {
  const me = buyer(c)
  const { code, ...wanted } = await bodyOf(c, { ...wish, code: text(64, 1) })
  const { discount, final } = discountOn(me, code, goodsFor(me, wanted).price)
  return c.json({ discount, final })
})

api.post('/orders', async c => {
  const me = buyer(c)
  const {
    code,
    custom_name = '',
    order_key,
    expect,
    ...wanted
  } = await bodyOf(c, { ...wish, code: maybe(text(64)), custom_name: maybe(text(32)), ...purchase })
  return c.json(
    await sell(
      me,
      order_key,
      () => {
        const { title, plan_id, ...size } = goodsFor(me, wanted)
        const { discount_id, final: price } = code ? discountOn(me, code, size.price) : { final: size.price }
        asShown(price, expect)
        checkNew(custom_name)
        enter(me, 'purchase', -price, title)
        return () => {
          const service = addService(me, { ...size, price }, { note: custom_name })
          recordSale({ user_id: me.id, service_id: service.id, how: 'new', title, plan_id, discount_id, price })
          note(c, 'vpn.order', { user: me, target: service.email, text: `«${title}» خرید، ${toman(price)}` })
          return {}
        }
      },
      panelReady,
    ),
  )
})
