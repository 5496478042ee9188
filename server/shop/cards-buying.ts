// What customers do with service cards: order, ask for a price, pay it, write about it, call it off.
import { fieldErr, fieldsOf, flowOf, total } from '../../src/core/pure/shop-rules'
import type { ServiceCard } from '../../src/goods/types'
import { byUsername, everybody, signedIn, type Account } from '../accounts/accounts'
import { beginPrivateChat } from '../chats/chats'
import { api, Refusal, type Asked } from '../ground/api'
import { bodyOf, idIn, maybe, telling, text, whole, wrong, type Check } from '../ground/checks'
import { seconds } from '../ground/clock'
import { isOn, setting } from '../ground/settings'
import { cardOf, changeStock, served } from './cards'
import { readyCodes, returnCodes, sellCodes } from './cards-codes'
import { addOrder, orderOf, ordersOf, orderView, type StoredOrder } from './cards-orders'
import { enter } from './ledger'
import { asShown, buyer, once, purchase } from './purchases'
import { alertStaff } from '../staff/alerts'
import { note, toman } from '../staff/log'
import { REPEAT_S } from '../staff/repeats'

/** What was typed into a form, by the fields' ids. */
const answers: Check<Record<string, string>> = value => {
  // An array and null are objects to typeof as well, so both are turned away by name.
  if (typeof value !== 'object' || !value || Array.isArray(value) || Object.keys(value).length > 100) wrong()
  return Object.fromEntries(Object.entries(value).map(([field, typed]) => [field, text(1000)(typed)]))
}
/**
 * Shared by ordering and asking for a price; an order adds the quantity and the expected price.
 */
const wish = {
  id: text(40, 1),
  option: text(40),
  fields: maybe(answers),
  info: maybe(text(600)),
  order_key: purchase.order_key,
}

function openCard(me: Account, id: string): ServiceCard {
  const card = cardOf(id)
  // A card that is switched off is closed to admins too. Only the switch for the whole section
  // lets them through, so they can try the shop while it is shut to customers.
  if (!card?.on || (!isOn('services_enabled') && me.role !== 'admin'))
    throw new Refusal('این خدمت دیگر فروخته نمی‌شود — فروشگاه را دوباره باز کن', 404)
  return served(card)
}

function checkForm(card: ServiceCard, typed: Record<string, string>): StoredOrder['fields'] {
  // Goes by the card's fields, not by what was sent: unknown ids are ignored and an empty optional
  // field leaves no entry. The label is stored beside the value, so the order stays readable when
  // the form changes later.
  return fieldsOf(card).flatMap(field => {
    const value = (typed[field.id] ?? '').trim()
    const wrong = fieldErr(field, value)
    if (wrong) throw new Refusal(wrong, 409, { field: field.id })
    return value ? [{ label: field.label, value }] : []
  })
}

api.post('/shop/service-order', async c => {
  const me = buyer(c)
  const {
    id,
    option: chosen,
    qty,
    expect,
    fields = {},
    info = '',
    order_key,
  } = await bodyOf(c, { ...wish, qty: whole(1, 100), expect: purchase.expect })
  // The callback has no await, so no other request can slip in between the look at the stock and
  // the taking of money and codes. Keep it that way. A throw doesn't roll back records either,
  // which is why the refusals stand before the first write.
  const { order_id, duplicate } = await once(me, order_key, () => {
    const card = openCard(me, id)
    const option = card.options.find(one => one.id === chosen)
    if (flowOf(card) !== 'buy' || !option)
      throw new Refusal('این گزینه دیگر فروخته نمی‌شود', 409, { left: 0, soldout: true })
    const filled = checkForm(card, fields)
    // An undefined `left` means that the stock isn't counted. With 3 left and 5 wanted, the
    // refusal carries left: 3, so the page can correct itself.
    if (option.soldout || (option.left !== undefined && option.left < qty)) {
      throw new Refusal(option.left ? `فقط ${option.left.toLocaleString('fa')} عدد مانده` : 'این گزینه تمام شد', 409, {
        left: option.left ?? 0,
        soldout: option.soldout,
      })
    }
    if (qty < option.qmin || qty > option.qmax) throw new Refusal('این تعداد فروخته نمی‌شود', 409, { field: 'qty' })
    const list = fieldsOf(card).find(({ type }) => type === 'select')
    const choice = list && fields[list.id]?.trim()
    // The fallback must not be undefined: readyCodes would then skip its test of the variant and
    // could hand out a code meant for another choice.
    const codes = card.kind === 'code' ? readyCodes(id, chosen, choice ?? '').slice(0, qty) : []
    // All or nothing: with 2 codes ready for a quantity of 3, none is taken and the order waits
    // for staff. For other kinds of card the list is empty and the quantity at least 1, so this is
    // false.
    const auto = codes.length === qty
    // Too few codes for the choice made is a refusal only where the option says 'soldout' for that
    // case; otherwise the order goes on as pending and staff deliver it.
    if (
      !auto &&
      list &&
      card.kind === 'code' &&
      cardOf(id)!.options.find(one => one.id === chosen)?.empty === 'soldout'
    ) {
      throw new Refusal('برای این انتخاب به این تعداد موجود نیست', 409, { field: list.id })
    }
    // Worked out here from the card, then held against what the customer expected before any money
    // moves.
    const price = total(card, option, qty)
    asShown(price, expect)
    enter(me, 'purchase', -price, `${card.title} · ${option.title}`)
    changeStock(id, chosen, -qty)
    const now = seconds()
    const order = addOrder(me, {
      item_id: id,
      option_id: chosen,
      qty,
      price,
      fields: filled,
      info: info.trim(),
      paid_at: now,
      status: auto ? 'done' : 'pending',
      auto,
      ...(auto && { done_at: now }),
    })
    // Codes are marked with the order's number, so they can be sold only after addOrder has given
    // it one.
    if (auto) order.delivery = sellCodes(codes, order.id)
    else alertStaff('سفارش خدمات', `${card.title} · ${option.title}`, me.id)
    note(c, 'shop.service_request', { user: me, target: order.id, text: `«${card.title}» سفارش داد، ${toman(price)}` })
    // Only the number is handed on. The view is built afterwards from the stored order, so a
    // repeated request gets the order as it stands by then.
    return { order_id: order.id }
  })
  return c.json({ order: orderView(orderOf(order_id)!), duplicate })
})

api.post('/shop/service-quote', async c => {
  const me = buyer(c)
  const { id, option: chosen, fields = {}, info = '', order_key } = await bodyOf(c, wish)
  const { order_id, duplicate } = await once(me, order_key, () => {
    const card = openCard(me, id)
    // A card without quote options takes whatever option was sent; only a card that lists some
    // insists on one of them.
    if (flowOf(card) !== 'quote' || (card.quote_options?.length && !card.quote_options.some(one => one.id === chosen)))
      throw new Refusal('این گزینه دیگر نیست — فروشگاه را دوباره باز کن', 409)
    const filled = checkForm(card, fields)
    if (!fieldsOf(card).length && !info.trim()) throw new Refusal('بنویس چه می‌خواهی', 409, { field: '_info' })
    alertStaff('سفارش خدمات', `${card.title} · قیمت می‌خواهد`, me.id)
    // Nothing is charged here and no stock is touched: the price stays 0 while the order is in
    // 'quote_wait', and canceling it then gives nothing back.
    return {
      order_id: addOrder(me, {
        item_id: id,
        option_id: chosen,
        qty: 1,
        price: 0,
        status: 'quote_wait',
        fields: filled,
        info: info.trim(),
      }).id,
    }
  })
  return c.json({ order: orderView(orderOf(order_id)!), duplicate })
})

/** For everybody but its owner an order doesn't exist. */
function myOrder(c: Asked, me: Account = signedIn(c).me): StoredOrder {
  const order = orderOf(idIn(c))
  // An order that doesn't exist has no user_id either, so both cases end in the same 404.
  if (order?.user_id !== me.id) throw new Refusal('سفارش پیدا نشد', 404)
  return order
}

api.get('/shop/service-orders', c => c.json({ orders: ordersOf(signedIn(c).me).map(order => orderView(order)) }))

api.get('/shop/service-orders/:id', c => {
  const order = myOrder(c)
  // Reading has an effect here: the first look at a delivery is recorded, and later looks don't
  // move it. If the order is undone, this decides whether its codes are burned or become free
  // again.
  if (order.delivery) order.seen_at ??= seconds()
  return c.json({ order: orderView(order, true) })
})

api.post('/shop/service-orders/:id/pay', async c => {
  const me = buyer(c)
  const order = myOrder(c, me)
  const { expect, order_key } = await bodyOf(c, purchase)
  const { duplicate } = await once(me, order_key, () => {
    // The status is looked at only now, after the body was awaited, because the order may have
    // expired or been canceled meanwhile.
    if (order.status === 'expired') throw new Refusal('مهلتِ پرداختِ این قیمت تمام شد', 410)
    if (order.status !== 'quoted') throw new Refusal('این سفارش عوض شده', 409, { status: order.status })
    asShown(order.price, expect)
    enter(me, 'purchase', -order.price, order.item_title)
    // Leaving 'quoted' is what stops a second payment under a different order_key.
    Object.assign(order, { status: 'pending', paid_at: seconds() })
    note(c, 'shop.service_paid', {
      user: me,
      target: order.id,
      text: `«${order.item_title}» را پرداخت کرد، ${toman(order.price)}`,
    })
    return {}
  })
  return c.json({ order: orderView(order), duplicate })
})

/** Gives back what an order took: the money, its place in the stock, its codes. */
export function undoOrder(me: Account, order: StoredOrder): void {
  enter(me, 'refund', order.price, order.item_title)
  changeStock(order.item_id, order.option_id, order.qty)
  // A code that the customer has seen can't be sold to somebody else, so seen_at goes along as the
  // flag.
  returnCodes(order.id, !!order.seen_at)
}

api.post('/shop/service-orders/:id/cancel', c => {
  const { me } = signedIn(c)
  const order = myOrder(c, me)
  // Asked again after a lost answer it is canceled already.
  if (order.status !== 'canceled') {
    if (!['quote_wait', 'quoted', 'pending'].includes(order.status)) throw new Refusal('این سفارش دیگر لغو نمی‌شود', 409)
    // Only 'pending' orders have been paid; 'quote_wait' and 'quoted' ones just change their
    // status. The test must come before the status is overwritten.
    if (order.status === 'pending') undoOrder(me, order)
    order.status = 'canceled'
    note(c, 'shop.service_canceled', { user: me, target: order.id, text: `سفارشِ «${order.item_title}» را لغو کرد` })
  }
  return c.json({ order: orderView(order) })
})

api.post('/shop/service-orders/:id/note', async c => {
  const order = myOrder(c)
  const words = (await bodyOf(c, { text: telling('پیام خیلی طولانی است', text(500)) })).text.trim()
  if (!words) throw new Refusal('متنِ پیام خالی است')
  const last = order.notes.filter(note => !note.private).at(-1)
  // The same words sent again within REPEAT_S are dropped without an error and the answer is the
  // usual one. An answer from staff in between makes them a new message; with no notes yet, `last`
  // is undefined and the message is stored.
  if (last?.admin !== false || last.text !== words || seconds() - last.at > REPEAT_S) {
    order.notes.push({ admin: false, text: words, at: seconds() })
    // A delivered order stands in no queue.
    alertStaff('پیامِ سفارش', `#${order.id} ${order.item_title}: ${words.slice(0, 120)}`, order.user_id)
  }
  return c.json({ notes: orderView(order).notes })
})

api.post('/shop/service-request', async c => {
  const { me } = signedIn(c)
  const { id } = await bodyOf(c, { id: text(40, 1) })
  const card = id === 'other' ? undefined : openCard(me, id)
  // Staff choose who answers; else the first of them does.
  const staff = [byUsername(setting('store_support_user')), ...everybody().filter(({ role }) => role === 'admin')].find(
    one => one && one.id !== me.id,
  )
  // Whoever asks is left out of the search, so an admin who is the only one gets this refusal
  // instead of a chat with themselves.
  if (!staff) throw new Refusal('پشتیبانی الان در دسترس نیست', 503)
  const chat = beginPrivateChat(me.id, staff.id)
  // The text is only handed to the page as a suggestion; nothing here writes it into the chat.
  return c.json({
    chat_id: chat.id,
    text: card ? `سلام، درخواستِ «${card.title}» را دارم` : 'سلام، خدمتی می‌خواهم که در فروشگاه نیست: ',
  })
})
