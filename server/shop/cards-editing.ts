// The shelf of service cards as staff set it up: cards with their options, what is left, ready codes, the shop's own settings.
import { randomBytes } from 'node:crypto'
import { fieldsOf, TONES } from '../../src/core/pure/shop-rules'
import type { CardField, StoredCard, StoredOption } from '../../src/goods/types'
import { admin } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import {
  bodyOf,
  fields,
  flag,
  idIn,
  listOf,
  maybe,
  oneOf,
  telling,
  text,
  whole,
  type Check,
  type Read,
} from '../ground/checks'
import { change, isOn, setting } from '../ground/settings'
import { note } from '../staff/log'
import { newOrder } from '../staff/new-order'
import { isNumber, staffSettings } from '../staff/settings'
import { allCards, cardOf, orderCards, putCard, quoteDays, removeCard, setStock, stockOf } from './cards'
import { addCodes, codesOf, dropCodes, isSold, readyCodes } from './cards-codes'
import { allOrders } from './cards-orders'
import { coinRates } from './coins'
import { once, repeatKey } from './purchases'

/**
 * Checked when a new card is saved, and sent to the console as `max`.
 */
const MOST_CARDS = 60
/**
 * One limit for both ways in: the general staff settings and the service settings at the end.
 */
const MOST_FEE = 1000
staffSettings({ svc_fee_usd: isNumber(0, MOST_FEE) })

export const dollars =
  (most: number): Check<number> =>
  value => {
    // Asked the positive way round and then negated, so that NaN is refused as well; `value < 0 ||
    // value > most` would let it pass.
    if (typeof value !== 'number' || !(value >= 0 && value <= most)) throw new Refusal('مبلغِ دلاری درست نیست')
    return value
  }

/** Every field by its name: one that isn't read here would be lost while staff read that it was saved. */
type All<T> = Record<keyof T, Check<unknown>>

const option = fields({
  id: text(40, 1),
  on: maybe(flag),
  title: text(60),
  sub: maybe(text(80)),
  badge: maybe(text(16)),
  usd: maybe(dollars(100_000)),
  toman: maybe(whole()),
  qmin: maybe(whole(1, 100)),
  qmax: maybe(whole(1, 100)),
  empty: maybe(oneOf('manual', 'soldout')),
} satisfies All<StoredOption>)
const field = fields({
  id: text(40, 1),
  label: text(60),
  type: text(20, 1),
  required: flag,
  ph: maybe(text(80)),
  help: maybe(text(140)),
  choices: maybe(listOf(text(600, 1), 12)),
} satisfies All<CardField>)
/** Without a label nobody would know what to write there. */
const form: Check<ReturnType<typeof field>[]> = value => listOf(field, 6)(value).filter(({ label }) => label.trim())
const card = fields({
  // A new one has none yet.
  id: value => maybe(text(40))(value) ?? '',
  title: text(60),
  desc: maybe(text(120)),
  long: maybe(text(1200)),
  icon: maybe(text(200)),
  tone: maybe(oneOf(...TONES)),
  tag: maybe(text(24)),
  tag_color: maybe(oneOf(...TONES)),
  category: maybe(text(30)),
  kind: oneOf('activate', 'account', 'code', 'quote', 'service'),
  mode: oneOf('buy', 'both', 'chat', 'quote'),
  note: maybe(text(80)),
  guide: maybe(text(1500)),
  memo: maybe(text(2000)),
  on: flag,
  fee_usd: maybe(dollars(MOST_FEE)),
  rate: maybe(whole()),
  round: maybe(whole()),
  options: listOf(option, 12),
  fields: maybe(form),
  ask: maybe(text(200)),
  rev: maybe(whole()),
} satisfies All<StoredCard>)

const count = telling('موجودی حداکثر یک میلیون است', whole(0, 1_000_000))
/**
 * Null stands for a stock without limit, 0 for nothing left. The two must not be mixed up by a
 * falsy test.
 */
const limit: Check<number | null> = value => (value === null ? null : count(value))
const step = fields({ from: limit, to: limit })
/** By option: what is left, or a step from what was seen to what shall be. */
const stockChange: Check<Record<string, number | null | Read<{ from: typeof limit; to: typeof limit }>>> = value => {
  // The keys are option ids, so a list makes no sense here. Each value may be a number, null or a
  // step; null is an object to typeof, hence the second test below that sends it to `limit`.
  if (typeof value !== 'object' || !value || Array.isArray(value))
    throw new Refusal('این درخواست درست نرسید — دوباره امتحان کن')
  return Object.fromEntries(
    Object.entries(value).map(([key, change]) => [
      key,
      typeof change === 'object' && change ? step(change) : limit(change),
    ]),
  )
}

api.get('/admin/svc-cards', c => {
  admin(c)
  const cards = allCards()
  // Turns a function of a card's id into a record with one entry per card, for the stock, the
  // ready codes and the sales.
  const byCard = <T>(of: (id: string) => T): Record<string, T> =>
    Object.fromEntries(cards.map(({ id }) => [id, of(id)]))
  const { usd_toman, usd_rate_mode } = coinRates()
  // Paid orders that weren't called off. They are counted as orders, not pieces: one order with a
  // quantity of 5 adds 1 to `sold`.
  const sold = allOrders().filter(({ paid_at, status }) => paid_at && !['canceled', 'rejected'].includes(status))
  return c.json({
    cards,
    categories: [...new Set(cards.flatMap(({ category }) => category || []))],
    rate: usd_toman,
    rate_mode: usd_rate_mode,
    fee_usd: Number(setting('svc_fee_usd')),
    quote_days: quoteDays(),
    enabled: isOn('services_enabled'),
    max: MOST_CARDS,
    stock: byCard(stockOf),
    codes: byCard(id =>
      Object.fromEntries(cardOf(id)!.options.map(option => [option.id, readyCodes(id, option.id).length])),
    ),
    sold: byCard(id => sold.filter(({ item_id }) => item_id === id).length),
  })
})

api.post('/admin/svc-cards/save', async c => {
  const me = admin(c)
  const {
    card: sent,
    at,
    stock = {},
    key,
  } = await bodyOf(c, { card, at: maybe(whole()), stock: maybe(stockChange), key: repeatKey })
  // `save` runs without an await, so the card and the stock it compares with can't change before
  // it writes.
  return c.json(await once(me, key, () => save(c, sent, at, stock)))
})

/**
 * For telling whether two cards say the same, whatever their `rev`. The order of the keys counts
 * in JSON, so both sides have to be built in the same order.
 */
const wordsOf = (stored: object): string => JSON.stringify({ ...stored, rev: 0 })

/** `place` is for a card that isn't on the shelf yet. */
function save(
  c: Asked,
  sent: ReturnType<typeof card>,
  place: number | undefined,
  stock: ReturnType<typeof stockChange>,
): object {
  const before = cardOf(sent.id)
  const now = stockOf(sent.id)
  // Only a card that isn't on the shelf counts against the limit; a full shelf can still be
  // edited.
  if (!before && allCards().length >= MOST_CARDS)
    throw new Refusal(`حداکثر ${MOST_CARDS.toLocaleString('fa')} کارت`, 409)
  // Stock and codes are kept by option id, so two options sharing one would share those as well.
  if (new Set(sent.options.map(({ id }) => id)).size < sent.options.length) throw new Refusal('دو گزینه یک شناسه دارند')
  // The same again, because the answer got lost, is no other's change.
  if (before && sent.rev !== undefined && sent.rev !== before.rev && wordsOf(sent) !== wordsOf(before))
    throw new Refusal('مدیرِ دیگری همین لحظه این کارت را عوض کرد — یک بارِ دیگر بزن', 409, { card: before })
  // A step from 10 to 8 passes while 10 are left, and also at 8, when it has been done already. At
  // 9 somebody bought one meanwhile: it is refused, with the present figure. A bare number or null
  // is taken without this comparison. The loop ends before anything is written, so a refused save
  // leaves card and stock alone.
  for (const [id, change] of Object.entries(stock)) {
    const left = now[id] ?? null
    if (typeof change !== 'object' || !change || change.from === left || change.to === left) continue
    throw new Refusal(
      `موجودی در این فاصله عوض شده و الان ${left === null ? 'نامحدود' : left.toLocaleString('fa')} است — اگر عددِ خودت درست است، دوباره بزن`,
      409,
      { stock: { ...now, [id]: left } },
    )
  }
  // A card that was deleted comes back under its old id; a new one gets ten random hex digits.
  // Kind and mode are made to agree: kind 'quote' forces mode 'quote', and kind 'code' sent with
  // mode 'quote' becomes 'buy'.
  const saved = putCard(
    {
      ...sent,
      id: sent.id || randomBytes(5).toString('hex'),
      mode: sent.kind === 'quote' ? 'quote' : sent.mode === 'quote' ? 'buy' : sent.mode,
    },
    place,
  )
  // Comes after putCard because a new card has its id only from there.
  for (const [id, change] of Object.entries(stock))
    setStock(saved.id, id, typeof change === 'object' && change ? change.to : change)
  note(c, before ? 'shop.card_save' : 'shop.card_new', { target: saved.title })
  return { card: saved, stock: stockOf(saved.id) }
}

api.post('/admin/svc-cards/order', async c => {
  admin(c)
  orderCards(await newOrder(c, text(40, 1), allCards))
  note(c, 'shop.card_order')
  return done(c)
})

function cardIn(c: Asked): NonNullable<ReturnType<typeof cardOf>> {
  const card = cardOf(c.req.param('id')!)
  if (!card) throw new Refusal('این کارت دیگر نیست', 404)
  return card
}

/** What each deletion answered: who asks again because that got lost can still take it back. */
const deleted = new Map<string, object>()

api.post('/admin/svc-cards/:id/delete', c => {
  admin(c)
  const before = deleted.get(c.req.param('id'))
  // The old answer is repeated only while the card is gone. Once it has been put back, this is a
  // new deletion and runs in full. The map lives in memory, so after a restart a repeated request
  // gets the 404 of cardIn.
  if (before && !cardOf(c.req.param('id'))) return c.json(before)
  const card = cardIn(c)
  // Who has bought it still needs its guide.
  if (card.guide) for (const order of allOrders()) if (order.item_id === card.id) order.guide = card.guide
  note(c, 'shop.card_delete', { target: card.title })
  // The whole card goes into the answer, since it is no longer on the shelf to be read from there.
  const answer = { card, ...removeCard(card.id) }
  deleted.set(card.id, answer)
  return c.json(answer)
})

api.get('/admin/svc-codes', c => {
  admin(c)
  const card = cardOf(c.req.query('item') ?? '')
  const chosen = card?.options.find(({ id }) => id === c.req.query('option'))
  if (!card || !chosen) throw new Refusal('این گزینه دیگر نیست', 404)
  const list = fieldsOf(card).find(({ type }) => type === 'select')
  const codes = codesOf(card.id, chosen.id)
  // The counts cover all options of the card, the codes just the chosen one. `recent` holds its 20
  // latest sold or burned codes; any without a time of sale sort as the oldest.
  return c.json({
    options: card.options.map(({ id, title }) => {
      const of = (status: string): number => codesOf(card.id, id).filter(one => one.status === status).length
      return { id, title, free: of('free'), sold: of('sold'), burned: of('burned') }
    }),
    codes: codes
      .filter(({ status }) => status === 'free')
      .map(({ id, code, variant, created_at }) => ({ id, code, variant, created_at })),
    recent: codes
      .filter(({ status }) => status !== 'free')
      .sort((one, other) => (other.sold_at ?? 0) - (one.sold_at ?? 0))
      .slice(0, 20)
      .map(({ code, status, order_id, variant, sold_at }) => ({ code, status, order_id, variant, sold_at })),
    ...(list && { variants: list.choices, variant_label: list.label }),
  })
})

const pool = { item: text(40, 1), option: text(40, 1) }

api.post('/admin/svc-codes/add', async c => {
  const me = admin(c)
  const { item, option, variant, codes, key } = await bodyOf(c, {
    ...pool,
    variant: text(600),
    codes: text(500_000),
    key: repeatKey,
  })
  const card = cardOf(item)
  if (!card?.options.some(({ id }) => id === option)) throw new Refusal('این گزینه دیگر نیست', 404)
  return c.json(
    await once(me, key, () => {
      // One code per line, blank lines skipped. If A, B and B are pasted and the card has had A
      // before, only one B is added: added 1, dup 2.
      const came = addCodes(
        item,
        option,
        codes
          .split('\n')
          .map(line => line.trim())
          .filter(Boolean),
        variant,
      )
      note(c, 'shop.codes_add', { target: `${card.title}: ${came.added}` })
      return came
    }),
  )
})

api.post('/admin/svc-codes/clear', async c => {
  admin(c)
  // `upto` spares the codes that were added after staff had looked.
  const { item, option, upto = Infinity } = await bodyOf(c, { ...pool, upto: maybe(whole()) })
  // Numbers are given in rising order, so a later code has a higher one than `upto`. Without
  // `upto` the limit is Infinity and all free codes of the option go; dropCodes keeps the sold and
  // burned ones.
  const removed = dropCodes(one => one.item === item && one.option === option && one.id <= upto)
  // The card isn't required to exist, so codes left behind by a deleted one can still be cleared;
  // the log then shows its id.
  note(c, 'shop.codes_clear', { target: `${cardOf(item)?.title ?? item}: ${removed}` })
  return c.json({ removed })
})

api.post('/admin/svc-codes/:id/delete', c => {
  admin(c)
  const wanted = idIn(c)
  // Zero dropped has two meanings. A code that was sold or burned is refused with 409; one that
  // isn't there at all counts as done, so a repeated deletion succeeds.
  if (dropCodes(({ id }) => id === wanted)) note(c, 'shop.code_delete')
  else if (isSold(wanted)) throw new Refusal('این کد همین حالا فروخته شد', 409)
  return done(c)
})

api.post('/admin/svc-settings', async c => {
  admin(c)
  const { fee_usd, quote_days, enabled } = await bodyOf(c, {
    fee_usd: dollars(MOST_FEE),
    quote_days: whole(1, 30),
    enabled: flag,
  })
  // Settings are kept as strings, so the numbers and the flag are converted here; the fee is
  // turned back with Number() when the cards are listed.
  change({ svc_fee_usd: String(fee_usd), svc_quote_days: String(quote_days), services_enabled: enabled ? '1' : '0' })
  note(c, 'admin.settings', {
    target: `svc_fee_usd:${fee_usd},svc_quote_days:${quote_days},services_enabled:${Number(enabled)}`,
  })
  return done(c)
})
