// Filling the wallet: somebody asks for a top-up, pays and proves it. Who decides on it stands in topup-review.
import { randomInt } from 'node:crypto'
import { onWipe, signedIn, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, formOf, idIn, maybe, oneOf, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { COINS, coinWallets, quote, type Coin } from './coins'
import { dropFiles, storeFile } from '../ground/files'
import { amount as settingOf, declareSettings, setting } from '../ground/settings'
import { table } from '../ground/state'
import { alertStaff, staffLook } from '../staff/alerts'
import { note, toman } from '../staff/log'
import { countsFor } from '../staff/needs'

/**
 * A request is made by addTopup and stays pending until it is decided. While it is pending, its
 * owner may add proof or delete it. The crypto fields are set together by coinPayment and are
 * absent for a card. The route lets each person have one pending request at a time; addTopup
 * itself does not check this.
 */
export interface Topup {
  id: number
  user_id: number
  /** Toman that it brings. */
  amount: number
  /** Rial to transfer: the last digits belong to this request alone. */
  pay_rial: number
  method: 'card' | 'crypto'
  crypto_cur?: Coin
  crypto_net?: string
  crypto_addr?: string
  crypto_amount?: string
  status: 'pending' | 'approved' | 'rejected'
  receipt_path?: string
  /** When that picture came. */
  receipt_at?: number
  receipt_text?: string
  /**
   * Kept as its owner typed it, apart from outer spaces. Compare it through isSameTransaction,
   * never directly, since one payment can be written in several ways.
   */
  txid?: string
  created_at: number
  reviewed_at?: number
  reviewer_label?: string
  /** Why it was refused, in words for its owner. */
  reason?: string
}

declareSettings({ payment_card: '', payment_card_name: '', min_topup: '10000', topup_presets: '' })

/** Toman; far beyond what anybody transfers at once. */
export const MOST = 1e10

/**
 * The last number is kept beside the list, so that deleting a request never frees its number for
 * another. The wipe below replaces the list, so read topups.list anew each time instead of holding
 * on to it.
 */
const topups = table('topups', () => ({ last: 0, list: [] as Topup[] }))

// The requests are gathered before they leave the list, because their receipt paths are needed
// afterwards to drop the files.
onWipe.push(({ id: owner }) => {
  const theirs = topups.list.filter(({ user_id }) => user_id === owner)
  topups.list = topups.list.filter(({ user_id }) => user_id !== owner)
  dropFiles(...theirs.map(({ receipt_path }) => receipt_path))
})

export const isOpen = (topup: Topup): boolean => topup.status === 'pending'
/**
 * This is the stored list, not a copy: a change to one of its requests changes the record.
 */
export function allTopups(): readonly Topup[] {
  return topups.list
}

/** As its owner sees it. */
export interface ListedTopup extends Pick<
  Topup,
  | 'id'
  | 'amount'
  | 'pay_rial'
  | 'method'
  | 'crypto_cur'
  | 'crypto_net'
  | 'crypto_addr'
  | 'crypto_amount'
  | 'status'
  | 'created_at'
  | 'reviewed_at'
  | 'reason'
> {
  /**
   * Also 1 when only a transaction code was sent: it stands for proof of either kind.
   */
  has_receipt: 0 | 1
}
/**
 * Fields are picked by name, so that the receipt's path, the transaction code and the reviewer
 * stay out of the answer. A new field of Topup reaches its owner only if it is added here.
 */
function listed(topup: Topup): ListedTopup {
  const {
    id,
    amount,
    pay_rial,
    method,
    crypto_cur,
    crypto_net,
    crypto_addr,
    crypto_amount,
    status,
    created_at,
    reviewed_at,
    reason,
  } = topup
  return {
    id,
    amount,
    pay_rial,
    method,
    crypto_cur,
    crypto_net,
    crypto_addr,
    crypto_amount,
    status,
    created_at,
    reviewed_at,
    reason,
    has_receipt: topup.receipt_path || topup.txid ? 1 : 0,
  }
}

/** Newest first. */
export function topupsOf(owner: Account): ListedTopup[] {
  // The filter makes a new array, so reversing it leaves the stored order alone.
  return topups.list
    .filter(topup => topup.user_id === owner.id)
    .reverse()
    .map(listed)
}

/**
 * What is given may replace the status, the time and pay_rial, since it is spread after them. The
 * number and the owner come last and cannot be replaced.
 */
export function addTopup(owner: Account, given: Pick<Topup, 'amount' | 'method'> & Partial<Topup>): Topup {
  // Only open requests hold their sum; once one is decided, its sum may be used again.
  const taken = new Set(topups.list.filter(isOpen).map(topup => topup.pay_rial))
  // For 50,000 Toman this gives 500,001 to 500,999 Rial. If 500,123 is taken, the loop goes on to
  // 500,124, and so on until one is free.
  let pay_rial = given.amount * 10 + randomInt(1, 1000)
  while (taken.has(pay_rial)) pay_rial++
  const topup: Topup = {
    status: 'pending',
    created_at: seconds(),
    pay_rial,
    ...given,
    id: ++topups.last,
    user_id: owner.id,
  }
  topups.list.push(topup)
  return topup
}

function coinPayment(cur: Coin, toman: number): Partial<Topup> {
  const wallet = coinWallets().find(one => one.cur === cur)
  if (!wallet) throw new Refusal('پرداخت با این ارز فعال نیست', 409)
  // Only open requests in the same coin count, so the same amount may be asked for in two coins at
  // once.
  const taken = new Set(
    topups.list.filter(topup => isOpen(topup) && topup.crypto_cur === cur).map(topup => topup.crypto_amount!),
  )
  return {
    crypto_cur: cur,
    crypto_net: wallet.net,
    crypto_addr: wallet.address,
    crypto_amount: quote(cur, toman, taken),
  }
}

api.post('/wallet/topup', async c => {
  const { me } = signedIn(c)
  const { amount, method, cur } = await bodyOf(c, {
    amount: whole(1),
    method: oneOf('card', 'crypto'),
    cur: maybe(oneOf(...COINS)),
  })
  const least = settingOf('min_topup')
  if (amount < least) throw new Refusal(`حداقل مبلغ شارژ ${least.toLocaleString('fa')} تومان است`)
  if (amount > MOST) throw new Refusal('این مبلغ برای یک شارژ زیاد است')
  // Nothing is awaited from here until the request is in the list, so two calls at once cannot
  // both find no open request.
  if (topups.list.some(topup => topup.user_id === me.id && isOpen(topup)))
    throw new Refusal('یک درخواستِ شارژِ باز داری', 409)
  if (method === 'crypto' && !cur) throw new Refusal('ارزِ پرداخت را انتخاب کن')
  // coinPayment runs before addTopup, so its refusal leaves no request behind. For a card the
  // spread value is false, which adds nothing.
  const topup = listed(addTopup(me, { amount, method, ...(method === 'crypto' && coinPayment(cur!, amount)) }))
  note(c, 'wallet.topup_request', { user: me, target: topup.id, text: `درخواستِ شارژِ ${toman(amount)} داد` })
  staffLook(me.id)
  const payment =
    method === 'card'
      ? { card: setting('payment_card'), card_name: setting('payment_card_name') }
      : { cur, net: topup.crypto_net, address: topup.crypto_addr }
  return c.json({ ...topup, ...payment })
})

/**
 * Somebody else's number and an unknown one both end in 404, and a decided request in 409. Call it
 * again after each await, because the request may have been decided or deleted in between.
 */
function myTopup(c: Asked): { me: Account; topup: Topup } {
  const { me } = signedIn(c)
  const number = idIn(c)
  return { me, topup: waiting(topups.list.find(topup => topup.id === number && topup.user_id === me.id)) }
}

export function waiting(topup: Topup | undefined): Topup {
  if (!topup) throw new Refusal('درخواست یافت نشد', 404)
  if (!isOpen(topup)) throw new Refusal('این درخواست قبلاً بررسی شده', 409)
  return topup
}

/** How the pictures that phones make begin. Their name and type are only what the sender says. */
const PICTURES: [ending: string, begins: RegExp][] = [
  ['jpg', /^\xFF\xD8\xFF/],
  ['png', /^\x89PNG\r\n/],
  ['webp', /^RIFF.{4}WEBP/s],
  ['gif', /^GIF8[79]a/],
  ['heic', /^.{4}ftyp(heic|heix|mif1|msf1)/s],
]

/**
 * Latin1 turns each byte into one character, which lets the patterns match raw bytes. 16 bytes are
 * enough, as the longest pattern needs 12. The new name takes its ending from the pattern that
 * matched, not from the sender.
 */
async function pictureOf(file: File): Promise<File> {
  const begin = Buffer.from(await file.slice(0, 16).arrayBuffer()).toString('latin1')
  const ending = PICTURES.find(([, begins]) => begins.test(begin))?.[0]
  if (!ending) throw new Refusal('رسید باید عکس باشد')
  return new File([file], `receipt.${ending}`)
}

/** Wallets share a payment as a link that holds its digits. */
const digitsOf = (txid: string): string => (/[\da-f]{64}/i.exec(txid)?.[0] ?? txid).toLowerCase()
/** One payment fills one wallet once, however its hexadecimal digits are written. */
export const isSameTransaction = (topup: Topup, txid: string): boolean =>
  !!topup.txid && digitsOf(topup.txid) === digitsOf(txid)

api.post('/wallet/topup/:id/receipt', async c => {
  // Checked before the form is read, so that nobody can store a file for a request that is not
  // theirs or no longer open.
  const { me } = myTopup(c)
  const { receipt, receipt_text, txid } = await formOf(c)
  if (receipt instanceof File) {
    const { file_path } = await storeFile(me.id, await pictureOf(receipt))
    // Staff may have decided while the picture came in.
    const { topup } = myTopup(c)
    // The old path must be read before the assignment overwrites it, or its file could no longer
    // be dropped.
    const before = topup.receipt_path
    Object.assign(topup, {
      receipt_path: file_path,
      receipt_at: seconds(),
      receipt_text: maybe(text(500))(receipt_text),
    })
    dropFiles(before)
    // Staff are alerted at the first picture only, not at each better one.
    if (before) staffLook(me.id)
    else alertStaff('درخواست شارژ', toman(topup.amount), me.id)
    return done(c)
  }
  if (typeof txid !== 'string' || !/^\S{8,200}$/.test(txid.trim())) throw new Refusal('عکسِ رسید یا کدِ تراکنش را بفرست')
  const { topup } = myTopup(c)
  // Sending the same code again for the same request is allowed, and so is reusing one from an own
  // request that was refused. Anything else that matches is turned down, even a refused request of
  // another person.
  if (
    topups.list.some(
      other =>
        other !== topup &&
        isSameTransaction(other, txid.trim()) &&
        !(other.user_id === me.id && other.status === 'rejected'),
    )
  )
    throw new Refusal('این تراکنش قبلاً ثبت شده', 409)
  // This has to come before the code is stored, or it would never look like the first one.
  if (!topup.txid) alertStaff('درخواست شارژ', `${toman(topup.amount)} با رمزارز`, me.id)
  topup.txid = txid.trim()
  return done(c)
})

// Only an open request can be deleted, so what was approved or refused stays on record.
api.delete('/wallet/topup/:id', c => {
  const { me, topup } = myTopup(c)
  staffLook(me.id)
  topups.list.splice(topups.list.indexOf(topup), 1)
  dropFiles(topup.receipt_path)
  return done(c)
})

// The count is taken anew at each call, so it follows the list even after a wipe has replaced it.
countsFor('topups', () => topups.list.filter(isOpen).length)
