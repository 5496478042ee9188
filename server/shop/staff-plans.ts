// What staff sell: plans and their order, rates, discount codes, and the shelves of the store.
import { isDeepStrictEqual } from 'node:util'
import { admin, byUsername } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, id, idIn, matching, maybe, oneOf, telling, text, whole, type Read } from '../ground/checks'
import { seconds } from '../ground/clock'
import { change, declareSettings, isOn, json, setting } from '../ground/settings'
import { note } from '../staff/log'
import { newOrder } from '../staff/new-order'
import { doneLately } from '../staff/repeats'
import { shopState } from '../staff/overview'
import { isJson, isOneOf, isSwitch, isText, staffSettings } from '../staff/settings'
import { servedCards } from './cards'
import { addDiscount, discountCodes, usesOf } from './discounts'
import { panels } from './panels'
import { addPlan, allPlans, dropPlan, orderPlans, type StoredPlan } from './plans'
import { KINDS, pricing } from './pricing'
import { listedPanels } from './staff-panels'

// Serves the staff pages for what is on sale: plans, rates, discount codes and the sections of the
// store. Bodies are checked against tables such as PLAN and RATES, and then plans and codes are
// changed in place while rates go to the settings. Additions pass through doneLately, so that a
// request sent twice needn't make two. Edits of a plan carry a revision number, which keeps one
// admin from overwriting another's change unseen. The file also hands counts to shopState and
// checks for the store's settings to staffSettings. In the answer below, `rev: 0` comes first so
// that a plan's own `rev` replaces it.
api.get('/admin/plans', c => {
  admin(c)
  return c.json({ plans: allPlans().map(plan => ({ rev: 0, ...plan })), panels: listedPanels(), pricing: pricing() })
})

const PLAN = {
  title: telling('اسمِ پلن را بنویس', text(80, 1)),
  description: text(300),
  service_type: oneOf(...KINDS),
  gb: telling('حجم حداکثر ۱۰۰٬۰۰۰ گیگ است', whole(0, 100_000)),
  days: telling('مدت حداکثر ۳۶۵۰ روز است', whole(0, 3650)),
  price: whole(1),
  reseller_price: whole(),
  audience: oneOf('all', 'regular', 'reseller'),
  panel_id: matching(/^(auto|\d+)$/),
  active: flag,
  tag: text(24),
  tag_color: matching(/^[a-z]{2,10}$/),
  icon: text(200),
}
function stored({ panel_id, active, ...plan }: Read<typeof PLAN>): Omit<StoredPlan, 'id' | 'created_at'> {
  // Staff send the panel as text: 'auto' is stored as null, '7' as the number 7.
  const bound = panel_id === 'auto' ? null : Number(panel_id)
  // The panel may have been deleted while the form was open, and a plan must not be bound to one
  // that is gone.
  if (bound && !panels.list.some(panel => panel.id === bound)) throw new Refusal('این پنل دیگر نیست', 409)
  return { ...plan, panel_id: bound, active: active ? 1 : 0 }
}
/**
 * Returns the plan object itself. The patch route writes straight to it and has no separate step
 * for saving.
 */
function planIn(c: Asked): StoredPlan {
  admin(c)
  const number = idIn(c)
  const plan = allPlans().find(one => one.id === number)
  if (!plan) throw new Refusal('این پلن دیگر نیست', 404)
  return plan
}

api.post('/admin/plans', async c => {
  const me = admin(c)
  // Converted before doneLately, so a panel that is gone is refused first and repeats are compared
  // in the form that gets stored.
  const given = stored(await bodyOf(c, PLAN))
  return c.json(
    doneLately(
      me,
      given,
      () => {
        const plan = addPlan(given)
        note(c, 'admin.plan_add', { target: plan.title })
        return { id: plan.id }
      },
      made => allPlans().some(({ id }) => id === made.id),
    ),
  )
})

api.post('/admin/plans/reorder', async c => {
  admin(c)
  orderPlans(await newOrder(c, id, allPlans))
  note(c, 'admin.plan_order')
  return done(c)
})

api.patch('/admin/plans/:id', async c => {
  const plan = planIn(c)
  // A first look only, to see which fields came; bodyOf does the checking below. A body that is
  // null or no JSON becomes {}, which is no switch and so meets the full check.
  const given = (await c.req.json<object | null>().catch(() => null)) ?? {}
  // The switch in the list of plans sends `active` alone.
  const isSwitch = Object.keys(given).join() === 'active'
  if (isSwitch) {
    const active = (await bodyOf(c, { active: flag })).active ? 1 : 0
    // Switching to the state it already has changes nothing, so neither `rev` nor the log moves.
    if (plan.active === active) return c.json({ already: true })
    plan.active = active
  } else {
    // `rev` is what the form was opened with, not a field to store, so it is taken out before
    // stored().
    const { rev, ...sent } = await bodyOf(c, { ...PLAN, rev: maybe(whole()) })
    // Built aside, so that a refusal leaves the plan untouched. Say two admins open a plan at rev
    // 3: the first one's save makes it 4, and the second, still sending 3, is refused unless the
    // fields sent equal what is stored by now.
    const changed = { ...plan, ...stored(sent) }
    // The same again, because the answer got lost, is no other's change.
    if (rev !== undefined && rev !== (plan.rev ?? 0) && !isDeepStrictEqual(changed, plan))
      throw new Refusal('مدیرِ دیگری همین لحظه این پلن را عوض کرد — یک بارِ دیگر بزن', 409)
    Object.assign(plan, changed)
  }
  // Goes up for the switch too, so a form that was open meanwhile can't quietly turn the plan back
  // on or off.
  plan.rev = (plan.rev ?? 0) + 1
  note(c, isSwitch ? `admin.plan_${plan.active ? 'on' : 'off'}` : 'admin.plan_edit', { target: plan.title })
  return done(c)
})

api.delete('/admin/plans/:id', c => {
  const plan = planIn(c)
  dropPlan(plan)
  note(c, 'admin.plan_delete', { target: plan.title })
  return done(c)
})

/**
 * These rates are checked and stored as text, not as numbers.
 */
const sum = matching(/^\d{1,15}$/)
const percent = matching(/^(\d{1,2}|100)$/)
/**
 * One to eight whole numbers above zero, split by commas without spaces, such as '10,20,50'.
 */
const steps = matching(/^[1-9]\d*(,[1-9]\d*){0,7}$/)
/**
 * No leading zero is allowed, which also rules out 0 as a smallest, largest or step size.
 */
const size = telling('حجم حداکثر ۹۹۹٬۹۹۹ گیگ است', matching(/^[1-9]\d{0,5}$/))
const RATES = {
  price_regular_gb: sum,
  price_regular_day: sum,
  price_national_gb: sum,
  price_national_day: sum,
  reseller_discount_pct: percent,
  renew_gb_steps: steps,
  renew_day_steps: steps,
  renew_discount_pct: percent,
  custom_gb_min: size,
  custom_gb_max: size,
  custom_gb_step: size,
  custom_days: steps,
}
api.post('/admin/pricing', async c => {
  admin(c)
  const rates = await bodyOf(c, RATES)
  // Number() is needed because both are text, and as text '9' would be greater than '10'.
  if (Number(rates.custom_gb_min) > Number(rates.custom_gb_max)) throw new Refusal('کمترین حجم از بیشترین بزرگ‌تر است')
  change(rates)
  note(c, 'admin.settings', { target: 'pricing:changed' })
  return done(c)
})

api.get('/admin/discounts', c => {
  admin(c)
  // toReversed makes a copy, so the stored order stays. How often a code was used is worked out
  // for each answer.
  return c.json({
    codes: discountCodes()
      .toReversed()
      .map(code => ({ ...code, used_count: usesOf(code) })),
  })
})

api.post('/admin/discounts', async c => {
  const me = admin(c)
  const given = await bodyOf(c, {
    code: matching(/^[A-Z0-9_-]{1,32}$/),
    kind: oneOf('percent', 'fixed'),
    value: whole(1),
    max_uses: whole(),
    expires_days: telling('اعتبار حداکثر ۳۶۵۰ روز است', whole(0, 3650)),
    per_user_once: flag,
  })
  const { expires_days, ...code } = given
  if (code.kind === 'percent' && code.value > 100) throw new Refusal('درصد حداکثر ۱۰۰ است')
  // Repeats are compared by `given`, which holds the days as typed. The end worked out from them
  // would differ from one second to the next.
  return c.json(
    doneLately(
      me,
      given,
      () => {
        // Stands inside the step that makes the code: before doneLately, a request sent again
        // would run into the code it had made itself and be refused.
        if (discountCodes().some(one => one.code === code.code)) throw new Refusal('این کد را قبلاً ساخته‌ای', 409)
        // Days become a moment in seconds: 30 days end 2,592,000 seconds from now. 0 stays 0 and
        // means no end.
        const { id: number } = addDiscount({ ...code, expires_at: expires_days && seconds() + expires_days * 86_400 })
        note(c, 'admin.discount_add', { target: code.code })
        return { id: number }
      },
      made => discountCodes().some(({ id: number }) => number === made.id),
    ),
  )
})

function codeIn(c: Asked): ReturnType<typeof discountCodes>[number] {
  admin(c)
  const number = idIn(c)
  const code = discountCodes().find(one => one.id === number)
  if (!code) throw new Refusal('این کد دیگر نیست', 404)
  return code
}
api.patch('/admin/discounts/:id', async c => {
  const code = codeIn(c)
  const active = (await bodyOf(c, { active: flag })).active ? 1 : 0
  if (code.active === active) return c.json({ already: true })
  code.active = active
  note(c, `admin.discount_${code.active ? 'on' : 'off'}`, { target: code.code })
  return done(c)
})
api.delete('/admin/discounts/:id', c => {
  const code = codeIn(c)
  const codes = discountCodes()
  // Works only as long as discountCodes() hands out the stored list and not a copy.
  codes.splice(codes.indexOf(code), 1)
  note(c, 'admin.discount_delete', { target: code.code })
  return done(c)
})
// A function, so that codes which have run out since drop from the count without anybody touching
// them.
shopState.discounts_active = () =>
  discountCodes().filter(({ active, expires_at }) => active && (!expires_at || expires_at > seconds())).length
shopState.panels = () => panels.list.length

/**
 * Which setting switches each section. Its keys are also the only sections that the store page
 * shows.
 */
const ON: Record<string, string> = { regular: 'reg_enabled', national: 'nat_enabled', services: 'services_enabled' }
declareSettings({ store_support_user: '' })
staffSettings({
  store_default_tab: isOneOf('regular', 'national', 'services'),
  store_sections: isJson(3000),
  reg_enabled: isSwitch,
  nat_enabled: isSwitch,
  services_enabled: isSwitch,
  reg_msg: isText(300),
  nat_msg: isText(300),
  custom_order_enabled: isSwitch,
  // Gives the message when the name is unknown and false when all is well. An empty text passes,
  // so that staff can clear the setting.
  store_support_user: text => !!text && !byUsername(text) && 'این کاربر پیدا نشد',
})

api.get('/admin/store', c => {
  admin(c)
  const sections = json<{ key: string }[]>('store_sections', [])
  // The filter keeps sections with an entry in ON, which is what makes `ON[section.key]!` hold.
  // hasOwn keeps out inherited names such as 'constructor'.
  return c.json({
    sections: sections
      .filter(({ key }) => Object.hasOwn(ON, key))
      .map(section => ({ ...section, on: isOn(ON[section.key]!) })),
    default_tab: setting('store_default_tab'),
    services: servedCards(),
    support_user: setting('store_support_user'),
  })
})
