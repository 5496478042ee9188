// Decisions on top-ups: by staff, by the clock where nobody has looked at a receipt, or because the coins have come.
import { personMatcher } from '../../src/admin/registry/person-match'
import { accountOf, admin } from '../accounts/accounts'
import { api, control, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, id, idIn, maybe, oneOf, text } from '../ground/checks'
import { later, seconds } from '../ground/clock'
import { push } from '../ground/push'
import { tell } from '../ground/realtime'
import { amount as settingOf, declareSettings, isOn } from '../ground/settings'
import { saveSoon } from '../ground/state'
import { alertStaff } from '../staff/alerts'
import { note, toman, type Deed } from '../staff/log'
import { isNumber, isSwitch, staffSettings } from '../staff/settings'
import { deposit, onDeposit } from './coins'
import { enter } from './ledger'
import { once, repeatKey } from './purchases'
import { allTopups, isOpen, isSameTransaction, MOST, waiting, type Topup } from './topups'

// Settles top-ups that are waiting, whichever way the decision comes about. The staff route, the
// timer, the arrival of coins and the control route all end in `review`, which alone sets the
// status, credits the wallet and informs owner and staff. The callers check beforehand whether a
// top-up may be decided, while `review` itself refuses only to approve for a closed account.
// Loading the module starts the timer and registers the handler for deposits.
declareSettings({ receipt_autoapprove: '0', receipt_autoapprove_min: '15', receipt_autoapprove_max: '0' })
const WEEK_MINUTES = 7 * 24 * 60
// Limits what staff can enter: a wait from 1 to 10,080 minutes, and a highest sum from 0 to
// `MOST`.
staffSettings({
  receipt_autoapprove: isSwitch,
  receipt_autoapprove_min: isNumber(1, WEEK_MINUTES),
  receipt_autoapprove_max: isNumber(0, MOST),
})

interface Decision {
  approve: boolean
  reason?: string | undefined
}
/** Who decided: a member of staff by a request, or the server itself under an action's name. */
type Reviewer = { label: string } & ({ c: Asked } | { action: Deed['action'] })

/** The money would reach nobody. Somebody may have paid all the same, so it waits for staff. */
const isOfClosed = ({ user_id }: Topup): boolean => !!accountOf(user_id)?.closed

function review(topup: Topup, { approve, reason = '' }: Decision, by: Reviewer): void {
  // Stands before the first change, so a refusal leaves the top-up as it was. Rejecting stays
  // possible, since it moves no money.
  if (approve && isOfClosed(topup))
    throw new Refusal('این حساب حذف شده و پول به کسی نمی‌رسد — فقط می‌شود درخواست را رد کرد', 409)
  const { user_id, amount } = topup
  const target = `${approve ? '' : 'رد '}${toman(amount)}`
  const owner = accountOf(user_id)
  // Changes the stored top-up itself. A reason is added only when there is one.
  Object.assign(topup, {
    status: approve ? 'approved' : 'rejected',
    reviewed_at: seconds(),
    reviewer_label: by.label,
    ...(reason && { reason }),
  })
  saveSoon()
  // Without an account the decision stays on record, but there is no wallet to credit and nobody
  // to tell.
  if (!owner) return
  if (approve) {
    enter(owner, 'topup', amount)
    tell(owner.id, 'wallet:updated', { amount })
    push(owner.id, { title: 'کیف پولت شارژ شد', body: `${toman(amount)} به کیف پولت اضافه شد`, go: 'wallet' })
  } else {
    const title = 'درخواست شارژ رد شد'
    const body = reason || 'برای پیگیری به پشتیبانی پیام بده'
    push(owner.id, { title, body, go: 'wallet' })
    // Who looks at the app gets no push.
    tell(owner.id, 'wallet:updated', { amount: 0, refused: `${title}: ${body}` })
  }
  const text = approve
    ? `کیف پولش ${toman(amount)} شارژ شد`
    : `درخواستِ شارژِ ${toman(amount)} رد شد${reason && `: ${reason}`}`
  // A decision made through a request is noted under that request. One made by the server has
  // none, so it is noted under its own action, and staff are alerted because none of them took
  // part.
  if ('c' in by)
    return note(by.c, approve ? 'wallet.topup_approve' : 'wallet.topup_reject', { user: owner, target, text })
  note(undefined, by.action, { user: owner, target, text })
  alertStaff('شارژ خودکار', `${toman(amount)} · ${by.label}`, owner.id)
}

const MOST_REVIEWED = 300

api.get('/admin/topups', c => {
  admin(c)
  const status = oneOf('pending', 'approved', 'rejected')(c.req.query('status'))
  const words = c.req.query('q')?.trim()
  const isSought = personMatcher(words ?? '')
  // With search words, top-ups whose account no longer exists drop out, as there is no name to
  // match. The sort uses the time of the decision, or of the request while undecided, newest
  // first, and the higher id wins a tie.
  const found = allTopups()
    .filter(topup => {
      const owner = accountOf(topup.user_id)
      return topup.status === status && (!words || (!!owner && isSought(owner)))
    })
    .sort(
      (one, other) =>
        (other.reviewed_at ?? other.created_at) - (one.reviewed_at ?? one.created_at) || other.id - one.id,
    )
  // Waiting top-ups are listed in full, since each needs a decision. Decided ones stop at 300,
  // while `total` still counts all that were found.
  return c.json({
    total: found.length,
    topups: (status === 'pending' ? found : found.slice(0, MOST_REVIEWED)).map(topup => {
      const { username, display_name } = accountOf(topup.user_id) ?? {}
      return { ...topup, username, display_name, closed: isOfClosed(topup) }
    }),
    autoapprove: {
      on: isOn('receipt_autoapprove'),
      min: settingOf('receipt_autoapprove_min'),
      max: settingOf('receipt_autoapprove_max'),
    },
  })
})

api.post('/admin/topups/:id/review', async c => {
  const me = admin(c)
  const number = idIn(c)
  const { approve, force, reason, receipt, key } = await bodyOf(c, {
    approve: flag,
    force: maybe(flag),
    reason: maybe(text(120)),
    receipt: value => (value === undefined ? undefined : text(300)(value)),
    key: repeatKey,
  })
  // The top-up's number is part of the key, so the same key sent for another top-up counts as a
  // separate decision.
  await once(me, `topup:${number}:${key}`, () => {
    const topup = waiting(allTopups().find(one => one.id === number))
    // Approving with neither a receipt nor a transaction has to be forced. The fixed word lets the
    // client tell this case from other conflicts.
    if (approve && !force && !topup.receipt_path && !topup.txid) throw new Refusal('no_receipt', 409)
    // `receipt` is what the reviewer had in view, empty for none. If they saw none and one has
    // arrived since, '' no longer equals its path and the rejection is stopped. A client that
    // leaves the field out skips this check.
    if (!approve && receipt !== undefined && receipt !== (topup.receipt_path ?? topup.txid ?? ''))
      throw new Refusal('رسیدِ تازه‌ای همین حالا رسید — برگرد و ببینش', 409)
    review(topup, { approve, reason }, { label: me.display_name, c })
    return {}
  })
  return done(c)
})

/** Each minute, receipts that nobody has looked at in time are believed, where staff want that; a highest sum of 0 is any. */
function believeOldReceipts(): void {
  // The next round is set before anything else, so the chain goes on while the setting is off, and
  // switching it on takes effect within a minute.
  later(60_000, believeOldReceipts)
  if (!isOn('receipt_autoapprove')) return
  // With the default of 15 minutes, a receipt must be at least 900 seconds old.
  const before = seconds() - settingOf('receipt_autoapprove_min') * 60
  const most = settingOf('receipt_autoapprove_max') || Infinity
  for (const topup of allTopups()) {
    const { receipt_path, receipt_at = topup.created_at, amount } = topup
    // Closed accounts are passed over here because `review` would throw for them and end the round
    // before the remaining top-ups were looked at.
    if (isOpen(topup) && !isOfClosed(topup) && receipt_path && receipt_at <= before && amount <= most)
      review(topup, { approve: true }, { label: 'تأییدِ خودکار', action: 'wallet.topup_autoapprove' })
  }
}
believeOldReceipts()

onDeposit.push(({ cur, address, amount, txid }) => {
  // A deposit carries no request id, so it is matched by currency, address and exact amount
  // together. A different amount finds no top-up and changes nothing here.
  const topup = allTopups().find(
    one => isOpen(one) && one.crypto_cur === cur && one.crypto_addr === address && one.crypto_amount === amount,
  )
  // Staff may have credited it by hand before it counted.
  if (
    !topup ||
    !isOn('crypto_autodetect') ||
    allTopups().some(one => one !== topup && one.status === 'approved' && isSameTransaction(one, txid))
  )
    return
  // Recorded even when the account is closed and nothing is credited, so staff can see that coins
  // did arrive for this request.
  topup.txid = txid
  if (!isOfClosed(topup)) review(topup, { approve: true }, { label: 'تشخیصِ خودکار', action: 'wallet.topup_auto' })
})

/**
 * With a number it takes that top-up, otherwise the last open one in the list.
 */
const newest = (number: number | undefined): Topup =>
  waiting(allTopups().findLast(topup => (number ? topup.id === number : isOpen(topup))))

// { id?, approve?, reason? }: without an id the newest open request.
control.post('/topups/review', async c => {
  const {
    id: number,
    approve = true,
    reason,
  } = await bodyOf(c, { id: maybe(id), approve: maybe(flag), reason: maybe(text(120)) })
  review(newest(number), { approve, reason }, { label: 'آزمایش', c })
  return done(c)
})

// { id?, amount? }: sends the coins that a request asks for, or another amount of them. They count some blocks later.
control.post('/topups/deposit', async c => {
  // An `amount` other than the one asked for plays a payment that matches no request, so it won't
  // be credited by itself.
  const { id: number, amount } = await bodyOf(c, { id: maybe(id), amount: maybe(text(40)) })
  const { crypto_cur, crypto_addr, crypto_amount } = newest(number)
  if (!crypto_cur) return c.json({ error: 'not a coin payment' }, 400)
  return c.json(deposit({ cur: crypto_cur, address: crypto_addr!, amount: amount ?? crypto_amount! }))
})
