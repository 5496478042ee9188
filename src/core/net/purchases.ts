// One record of each purchase, written before money is asked for. Every screen and every tab reads it, and so does the next start.
import { app } from '../app'
import { deviceMemory, latestKept } from '../device'
import { fmtToman, faNum } from '../format'
import { atWork } from '../frame/startup-cards'
import { S } from '../state'
import { askBalance } from '../ui/balance'
import { uiConfirm } from '../ui/questions'
import { screenBusy } from '../ui/screen-busy'
import { ApiError, api } from './api'
import { offChange } from './offline'

export interface Purchase {
  /** Repeated with this key it is the same purchase to the server. */
  key: string
  /** For its buyer, such as "خریدِ «ماهانه»". */
  name: string
  /** What was shown, in whole Toman. */
  price: number
  /** What an earlier try had shown; that one may be the one that landed. */
  earlier?: number
  /** Equal parts, of which the shop may make fewer: only these are paid. */
  parts?: number
  at: number
  /** Its buyer doesn't know yet how it ended: no sure answer came, or nobody could read it. */
  open: boolean
  /** What it took from the wallet, once it is sure that it landed. */
  paid?: number
  /** How many entries that look like this purchase's the wallet held before it, counted from `since` on, which is in the server's time. */
  had: number
  since: number
}

export type Purchases = Record<string, Purchase>
interface Entry {
  kind?: string
  amount: number
  created_at: number
}
interface Wallet {
  balance: number
  transactions: Entry[]
}

const DAY_MS = 86_400_000
/** Behind a slow VPN panel some servers take the money minutes after the tap. */
const SURE_MS = 600_000
/** Others take it at once and give it back when the panel fails: to whoever has waited in vain for over a minute, an entry proves nothing before the panel's time is up. */
const SILENT_MS = 70_000
const PANEL_MS = 200_000
const AGAIN_MS = 30_000
const FREE_MS = 1000

/** Signing out removes what begins with "u", and doesn't remove this: after a time-out people sign out and in again. */
export const placeOfAccount = (): string => `buys:${S.me?.id ?? 0}`
export const known = new Map<string, Purchases>()
/** The keys of purchases whose result this page has shown. */
export const shownHere = new Set<string>()

/**
 * Changes the account's records where they lie, in one transaction: other tabs buy too, and of two that begin at once the second finds the first.
 * Where the database is shut or full, the device's small memory takes its place. `edit` may run twice, each time on what is stored.
 */
export async function change(edit: (purchases: Purchases) => void, place = placeOfAccount()): Promise<void> {
  const changed = (stored: Purchases | null | undefined): Purchases => {
    // After a day the same thing is meant anew, next month's renewal for one. What its buyer doesn't know yet stays.
    const kept = Object.entries(stored ?? {}).filter(([, purchase]) => purchase.open || since(purchase) < DAY_MS)
    const purchases = Object.fromEntries(kept.map(([seed, purchase]) => [seed, { ...purchase }]))
    edit(purchases)
    known.set(place, purchases)
    return purchases
  }
  let last = known.get(place)
  const noted = (): Purchases | null => deviceMemory.json(place)
  const isTaken = await offChange<Purchases>('kv', place, stored => {
    last = { ...stored, ...last }
    // What was written while the database was shut goes back into it.
    return changed({ ...stored, ...noted() })
  })
  if (!isTaken) {
    deviceMemory.setJson(place, changed(noted() ?? last))
    await latestKept()
  } else deviceMemory.del(place)
}

export const isOpen = ({ open, key }: Purchase): boolean => open && !shownHere.has(key)
/** Phones' clocks are put right meanwhile, forwards and back: then it counts as long ago. */
const since = ({ at }: Purchase): number => Math.abs(Date.now() - at)
export const inDoubt = ({ open, paid }: Purchase): boolean => open && paid === undefined

/** The last try to buy something; of what was bought it stays for a day, so that nobody buys it again unawares. */
export function purchaseOf(seed: string): Purchase | undefined {
  const purchase = known.get(placeOfAccount())?.[seed]
  return purchase && { ...purchase, open: isOpen(purchase) }
}

/** Learns what other tabs, and earlier starts, have bought. */
export function readPurchases(): Promise<void> {
  return change(() => {
    /* only read */
  })
}

export const mayCost = ({ price, earlier, parts = 1 }: Purchase, toman: number): boolean =>
  toman === price || toman === earlier || (toman > 0 && toman < price && (toman * parts) % price === 0)
export const alike = (entries: Entry[], purchase: Purchase): Entry[] =>
  entries.filter(({ amount, created_at }) => created_at >= purchase.since && mayCost(purchase, -amount))
/** Some servers take the money first, and give it back when nothing came of it; staff do so later. */
const paidBack = (entries: Entry[], since: number, isIts: (toman: number) => boolean): number =>
  entries.filter(({ kind, amount, created_at }) => kind === 'refund' && created_at > since && isIts(amount)).length

/** What the wallet says of those in doubt: paid, not done, or nothing yet. */
function judge(purchases: Purchases, transactions: Entry[]): Purchase[] {
  const doubts = Object.values(purchases).filter(inDoubt)
  const undone: Purchase[] = []
  for (const doubt of doubts) {
    const entries = alike(transactions, doubt)
    const back = paidBack(transactions, doubt.since, toman => mayCost(doubt, toman))
    const found = entries.slice(0, Math.max(0, entries.length - doubt.had - back))
    const rivals = doubts.filter(other => found.some(({ amount }) => mayCost(other, -amount))).length
    const paid = Math.min(
      doubt.price,
      found.reduce((sum, { amount }) => sum - amount, 0),
    )
    const age = since(doubt)
    const isLate = age > SURE_MS
    const isMade = paid === doubt.price && (age < SILENT_MS || age > PANEL_MS)
    if (!found.length && isLate) undone.push(doubt)
    // One entry in the wallet may belong to either of two purchases for the same sum, and a batch may still be paying for its parts: these stay in doubt until the next tap.
    else if (found.length && found.length >= rivals && (isLate || isMade)) doubt.paid = paid
  }
  return undone
}

export function newsOf({ name, price, parts = 1, paid }: Purchase): string {
  if (paid === undefined) return `${name} انجام نشد و پولی کم نشد.`
  return parts > 1 && paid < price
    ? `از ${name}، ${faNum(Math.round((paid * parts) / price))} تا ساخته شد و فقط ${fmtToman(paid)} کم شد.`
    : `${name} انجام شده بود.`
}

let nextLook: ReturnType<typeof setTimeout> | undefined

/**
 * Reads the wallet: its balance, and what came of purchases without an answer. The buyer is told, but of `mine` by its own screen.
 * Under an open sheet the doubt stays until it can be told: else its button would silently buy anew.
 */
export async function lookIntoWallet(mine?: string): Promise<Wallet> {
  const place = placeOfAccount()
  const balanceIs = askBalance()
  clearTimeout(nextLook)
  let untold = false
  try {
    const { balance, transactions = [] } = await api<Partial<Wallet> & Pick<Wallet, 'balance'>>('/wallet')
    if (place !== placeOfAccount()) return { balance, transactions }
    let news: Purchase[] = []
    await change(purchases => {
      const undone = judge(purchases, transactions)
      const own = mine && purchases[mine]
      news = Object.values(purchases).filter(
        one => one !== own && isOpen(one) && (one.paid !== undefined || undone.includes(one)),
      )
      untold = news.length > 0 && isBusy()
      if (untold) news = []
      for (const one of undone) if (one === own || news.includes(one)) one.open = false
      // Called off and paid back: nobody is warned of buying it twice.
      for (const [seed, { open, paid, since: before }] of Object.entries(purchases))
        if (!open && paidBack(transactions, before, toman => toman === paid)) delete purchases[seed]
    }, place)
    balanceIs(balance)
    if (news.length) tell(news, place)
    return { balance, transactions }
  } finally {
    if (untold) nextLook = setTimeout(lookWhenFree, FREE_MS)
    else if (Object.values(known.get(place) ?? {}).some(isOpen))
      nextLook = setTimeout(() => {
        void settlePurchases()
        // The goods may be there long before the wallet proves it.
        void app.freshenServices()
      }, AGAIN_MS)
  }
}

/** Nor does it take the field from whoever is writing. */
const isBusy = (): boolean => screenBusy() || atWork()

function lookWhenFree(): void {
  if (isBusy()) nextLook = setTimeout(lookWhenFree, FREE_MS)
  else void settlePurchases()
}

/** Tells a buyer what came of earlier purchases. The notice stays until it was read, because it is about money. */
function tell(news: Purchase[], place: string): void {
  for (const { key } of news) shownHere.add(key)
  if (news.some(({ paid }) => paid !== undefined)) void app.freshenServices()
  void uiConfirm(news.map(newsOf).join('\n'), { ok: 'دیدن کیف‌پول', cancel: 'باشه', danger: false }).then(yes => {
    for (const { key } of news) void wasRead(key, place)
    if (yes) app.switchTab('wallet')
    // What was bought belongs on the page under the notice.
    else if (S.area !== 'chat' && news.some(({ paid }) => paid !== undefined)) app.switchTab(S.tab)
  })
}

export const wasRead = (key: string, place: string): Promise<void> =>
  change(purchases => {
    for (const one of Object.values(purchases)) if (one.key === key) one.open = false
  }, place)

/** Finds out by reading what came of purchases without an answer; nothing is ever bought here. `always` reads the wallet without a doubt, too. */
export async function settlePurchases(always = false): Promise<void> {
  await readPurchases()
  if (always || Object.values(known.get(placeOfAccount())!).some(isOpen))
    await lookIntoWallet().catch(() => {
      /* looks again later */
    })
}

/** These are the server's own words. Lost answers have none, nor do a filter's pages. */
export const hasAnswered = (failure: unknown): failure is ApiError =>
  failure instanceof ApiError && typeof failure.data?.error === 'string'

/** It has looked at it and refused; at the door it refuses without a look. */
export function saidNo(failure: unknown): boolean {
  const { status = 0 } = hasAnswered(failure) ? failure : {}
  return status >= 400 && status < 500 && ![401, 408, 426, 429].includes(status)
}
