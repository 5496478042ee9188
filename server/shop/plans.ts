// The shop's shelves: ready plans with their prices and ribbons, and the rates for a size of one's own.
import { asker, type Account } from '../accounts/accounts'
import { api, Refusal } from '../ground/api'
import { seconds } from '../ground/clock'
import { servedCards } from './cards'
import { ordersOf } from './cards-orders'
import { forBuyer, isReseller, KINDS, pricing, shareOf, type Kind } from './pricing'
import { allSales } from './sales'
import { declareSettings, isOn, json, setting } from '../ground/settings'
import { table } from '../ground/state'

export interface StoredPlan {
  id: number
  title: string
  description: string
  service_type: Kind
  /** 0 is unlimited. */
  gb: number
  /** 0 is without end. */
  days: number
  price: number
  /** 0 takes the resellers' share off the price. */
  reseller_price: number
  audience: 'all' | 'regular' | 'reseller'
  /** Where it is made; anywhere without one. */
  panel_id?: number | null
  active: 0 | 1
  /** Empty: the shop finds a ribbon. "-": none. Else the ribbon's words. */
  tag: string
  tag_color: string
  icon: string
  created_at: number
  /** Grows with every change. */
  rev?: number
}

declareSettings({
  reg_enabled: '1',
  nat_enabled: '1',
  reg_msg: '',
  nat_msg: '',
  custom_order_enabled: '1',
  store_default_tab: 'regular',
  store_sections: JSON.stringify([
    { key: 'regular', title: 'سرویس VIP', sub: 'بین‌الملل · پرسرعت', icon: '⭐' },
    { key: 'national', title: 'نت ملی', sub: 'سرویس‌های داخلی', icon: '🏠' },
    { key: 'services', title: 'خدمات', sub: 'اشتراک و اکانت', icon: '✨' },
  ]),
})

/** In the order of the shelves. */
const plans = table('plans', () => ({ last: 0, list: [] as StoredPlan[] }))

export function addPlan(
  plan: Pick<StoredPlan, 'title' | 'service_type' | 'gb' | 'days' | 'price'> & Partial<StoredPlan>,
): StoredPlan {
  const added = {
    description: '',
    reseller_price: 0,
    audience: 'all' as const,
    active: 1 as const,
    tag: '',
    tag_color: 'violet',
    icon: '',
    created_at: seconds(),
    ...plan,
    id: ++plans.last,
  }
  plans.list.push(added)
  return added
}
export function allPlans(): readonly StoredPlan[] {
  return plans.list
}
export function dropPlan(plan: StoredPlan): void {
  plans.list.splice(plans.list.indexOf(plan), 1)
}
/** Those that aren't named keep their order behind the others. */
export function orderPlans(ids: readonly number[]): void {
  const place = ({ id }: StoredPlan): number => (ids.includes(id) ? ids.indexOf(id) : ids.length)
  plans.list.sort((one, other) => place(one) - place(other))
}

const SHELF = {
  regular: { on: 'reg_enabled', closed: 'reg_msg', otherwise: 'سرویس VIP موقتاً غیرفعال است' },
  national: { on: 'nat_enabled', closed: 'nat_msg', otherwise: 'نت ملی در حال حاضر غیرفعال است' },
} satisfies Record<Kind, object>

/** Refuses a sale from a closed shelf; admins may still try it. */
export function openShelf(kind: Kind, buyer: Account): void {
  const { on, closed, otherwise } = SHELF[kind]
  if (!isOn(on) && buyer.role !== 'admin') throw new Refusal(setting(closed) || otherwise, 409)
}

export const planPrice = (plan: StoredPlan, buyer: Account | undefined): number =>
  isReseller(buyer) && plan.reseller_price ? plan.reseller_price : forBuyer(plan.price, buyer)

/** What this person may buy, at their price. */
export function plansFor(buyer: Account | undefined): StoredPlan[] {
  const others = isReseller(buyer) ? 'regular' : 'reseller'
  return plans.list
    .filter(plan => plan.active && (plan.audience !== others || buyer?.role === 'admin'))
    .map(plan => ({ ...plan, price: planPrice(plan, buyer) }))
}

export function planFor(buyer: Account, id: number): StoredPlan {
  const plan = plansFor(buyer).find(one => one.id === id)
  if (!plan) throw new Refusal('این پلن دیگر فروخته نمی‌شود — فروشگاه را دوباره باز کن', 404)
  openShelf(plan.service_type, buyer)
  return plan
}

interface Ribbon {
  text: string
  color: string
  auto?: 'seller' | 'value'
}

/** The plan with the most of something, if it stands out at all. */
function top(list: StoredPlan[], measure: (plan: StoredPlan) => number): StoredPlan | undefined {
  const [first, second] = list.toSorted((a, b) => measure(b) - measure(a))
  return first && second && measure(first) > measure(second) ? first : undefined
}

/** A shelf's best seller of the last month and its cheapest gigabyte wear a ribbon, where the admin left the choice to the shop. */
function ribbons(list: StoredPlan[]): Map<StoredPlan, Ribbon> {
  const worn = new Map<StoredPlan, Ribbon>()
  const since = seconds() - 30 * 86_400
  const sold = (plan: StoredPlan): number =>
    allSales().filter(sale => sale.plan_id === plan.id && sale.created_at > since).length
  for (const kind of KINDS) {
    const open = list.filter(plan => plan.service_type === kind && !plan.tag)
    const value = top(
      open.filter(plan => plan.gb),
      plan => plan.gb / plan.price,
    )
    if (value) worn.set(value, { text: 'به‌صرفه‌ترین', color: 'green', auto: 'value' })
    const seller = top(open, sold)
    if (seller) worn.set(seller, { text: 'پرفروش‌ترین', color: 'orange', auto: 'seller' })
  }
  for (const plan of list) if (plan.tag && plan.tag !== '-') worn.set(plan, { text: plan.tag, color: plan.tag_color })
  return worn
}

api.get('/plans', c => {
  const buyer = asker(c)
  const offered = plansFor(buyer)
  const worn = ribbons(offered)
  const sections = json<{ key: string }[]>('store_sections', [])
  const cardsOn = isOn('services_enabled')
  return c.json({
    plans: offered.map(plan => {
      const { id, title, description, service_type, gb, days, price, icon, active } = plan
      return { id, title, description, service_type, gb, days, price, icon, active, ribbon: worn.get(plan) }
    }),
    pricing: { ...pricing(), reseller_discount_pct: shareOf(buyer) },
    types: { regular: isOn(SHELF.regular.on), national: isOn(SHELF.national.on) },
    reg_msg: setting('reg_msg'),
    nat_msg: setting('nat_msg'),
    custom_order: isOn('custom_order_enabled'),
    is_reseller: isReseller(buyer),
    store: {
      sections: sections.flatMap(section =>
        section.key === 'services'
          ? { ...section, on: cardsOn, orders_only: !cardsOn && !!buyer && ordersOf(buyer).length > 0 }
          : section.key in SHELF
            ? { ...section, on: isOn(SHELF[section.key as Kind].on), orders_only: false }
            : [],
      ),
      default_tab: setting('store_default_tab'),
      services: cardsOn || buyer?.role === 'admin' ? servedCards() : [],
    },
  })
})
