// Stands in for the chains on which people pay with coins: deposits appear, and count once enough blocks lie over them.
import { randomBytes } from 'node:crypto'
import { control, done, Refusal } from '../ground/api'
import { bodyOf, maybe, whole } from '../ground/checks'
import { later, now } from '../ground/clock'
import { amount, declareSettings, json, setting } from '../ground/settings'
import { onLoad, table } from '../ground/state'

export const COINS = ['USDT', 'BNB', 'TON'] as const
export type Coin = (typeof COINS)[number]
export interface CoinWallet {
  cur: Coin
  net: string
  address: string
  enabled: number
}

declareSettings({
  usd_rate_mode: 'manual',
  usd_toman: '0',
  crypto_autodetect: '1',
  crypto_wallets: '[]',
  bscscan_key: '',
})

/** In dollars; `digits` are the decimals people are asked to type. */
const MARKET: Record<Coin, { price: number; digits: number; blocks: number; every: number }> = {
  USDT: { price: 1, digits: 4, blocks: 12, every: 3000 },
  BNB: { price: 640, digits: 6, blocks: 12, every: 3000 },
  TON: { price: 3.2, digits: 4, blocks: 2, every: 5000 },
}
const USUAL_RATE = 98_500
/** What a dollar costs on the market; 0 when nobody can tell. */
let marketRate = USUAL_RATE

export interface Rates {
  usd_rate_mode: string
  usd_toman_manual: number
  usd_toman_auto: number
  usd_toman: number
  prices: Record<Coin, number>
}
export function coinRates(): Rates {
  const manual = amount('usd_toman')
  const isAuto = setting('usd_rate_mode') === 'auto'
  return {
    usd_rate_mode: setting('usd_rate_mode'),
    usd_toman_manual: manual,
    usd_toman_auto: marketRate,
    usd_toman: isAuto ? marketRate : manual,
    prices: { USDT: MARKET.USDT.price, BNB: MARKET.BNB.price, TON: MARKET.TON.price },
  }
}

export function coinWallets(): CoinWallet[] {
  return json<CoinWallet[]>('crypto_wallets', []).filter(wallet => wallet.address && wallet.enabled)
}

/** The exact sum in a coin, told apart from every sum that is already waited for by its last digits. */
export function quote(cur: Coin, toman: number, taken: Set<string>): string {
  const { usd_toman } = coinRates()
  if (!usd_toman) throw new Refusal('نرخِ ارز هنوز تعیین نشده — با کارت شارژ کن', 409)
  const { price, digits } = MARKET[cur]
  const text = (units: number): string => (units / 10 ** digits).toFixed(digits)
  let units = Math.ceil((toman / usd_toman / price) * 10 ** digits)
  while (taken.has(text(units))) units++
  return text(units)
}

export interface Deposit {
  txid: string
  cur: Coin
  address: string
  amount: string
  at: number
  counted: boolean
}
const chain = table('coins', () => ({ deposits: [] as Deposit[] }))

/** Called once a deposit can't be taken back any more. */
export const onDeposit: ((deposit: Deposit) => void)[] = []

function watch(deposit: Deposit): void {
  const { blocks, every } = MARKET[deposit.cur]
  later(deposit.at + blocks * every - now(), () => {
    deposit.counted = true
    for (const told of onDeposit) told(deposit)
  })
}
onLoad.push(() => chain.deposits.filter(deposit => !deposit.counted).forEach(watch))

export function deposit(sent: Pick<Deposit, 'cur' | 'address' | 'amount'>): Deposit {
  const made = { ...sent, txid: `0x${randomBytes(32).toString('hex')}`, at: now(), counted: false }
  chain.deposits.push(made)
  watch(made)
  return made
}

// { rate? }: what a dollar costs on the market, 0 for unknown; {} is the usual rate.
control.post('/market', async c => {
  marketRate = (await bodyOf(c, { rate: maybe(whole()) })).rate ?? USUAL_RATE
  return done(c)
})
