import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $ } from '../../core/dom'
import { ApiError } from '../../core/net/api'
import { S } from '../../core/state'
import { adminCryptoSheet } from './coins'
import { answer, refusal, reply, reset, said, sent, server, settle, tap, trouble, type } from './money.fixture'
import { adminPaySheet } from './pay-card'
import { adminRefundSheet, type FoundService } from './refund'
import { adminRewardSheet } from './rewards'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))

beforeEach(() => {
  vi.useFakeTimers()
  answer()
})
afterEach(() => {
  reset()
  vi.useRealTimers()
})

const save = (): Promise<void> => tap('.adm-primary')

test('the card: sixteen digits or none, and nobody changes it by accident', async () => {
  server['/pay/info'] = {
    card: '6037000011112222',
    card_name: 'نیلوفر',
    min_topup: 0,
    topup_presets: [100_000, 50_000],
  }
  S.payInfo = {}
  await adminPaySheet()
  expect($<HTMLInputElement>('#payCard')!.value).toBe('۶۰۳۷ ۰۰۰۰ ۱۱۱۱ ۲۲۲۲')
  await type('#payCard', '۶۰۳۷ ۰۰۰۰ ۱۱۱۱ ۲۲۲')
  await save()
  expect(trouble()).toBe('ذخیره نشد: شمارهٔ کارت باید ۱۶ رقم باشد')
  await type('#payCard', '۵۰۴۱ ۷۲۱۰ ۳۳۳۳ ۴۴۴۴')
  await type('#payMin', '999')
  await save()
  expect(trouble()).toContain('۱٬۰۰۰')
  await type('#payMin', '1000')
  await save()
  expect(await reply(false)).toMatch(/۴۴۴۴.*۲۲۲۲/)
  expect([sent, S.payInfo]).toEqual([[], {}])
  await save()
  await reply(true)
  expect(sent).toEqual([['/admin/settings', { payment_card: '5041721033334444', min_topup: '1000' }]])
  expect(S.payInfo).toBeUndefined()
})

test('a card that was put back after a lost answer is sent, too', async () => {
  server['/pay/info'] = { card: '6037000011112222' }
  await adminPaySheet()
  await type('#payCard', '۵۰۴۱ ۷۲۱۰ ۳۳۳۳ ۴۴۴۴')
  server['/admin/settings'] = () => new ApiError('دیر', { timeout: true })
  await save()
  await reply(true)
  await settle()
  server['/pay/info'] = { card: '5041721033334444' }
  server['/admin/settings'] = {}
  await type('#payCard', '۶۰۳۷ ۰۰۰۰ ۱۱۱۱ ۲۲۲۲')
  await save()
  await reply(true)
  await settle()
  expect(sent.at(-1)![1]).toEqual({ payment_card: '6037000011112222' })
})

test('an unchanged card asks nothing; an emptied one asks gravely', async () => {
  server['/pay/info'] = { card: '6037000011112222' }
  await adminPaySheet()
  await save()
  expect([sent.length, $('.ui-confirm')]).toEqual([0, null])
  await adminPaySheet()
  await type('#payCard', '')
  await save()
  expect($('.ui-confirm [data-yes]')!.className).toContain('danger')
  await reply(true)
  expect(sent[0]![1]).toEqual({ payment_card: '' })
})

test('a form from before another admin’s change brings no old card or address back', async () => {
  const wallet = (cur: string, address: string): object => ({
    cur,
    net: cur === 'TON' ? 'TON' : 'BEP20',
    address,
    enabled: 1,
  })
  const before = {
    card: '6037000011112222',
    min_topup: 10_000,
    crypto_wallets: [wallet('USDT', 'old'), wallet('TON', 'ton')],
  }
  const since = { ...before, card: '5041721033334444', crypto_wallets: [wallet('USDT', 'new'), wallet('TON', 'ton')] }
  const meanwhile = async (open: () => Promise<unknown>, field: string, words: string): Promise<void> => {
    server['/pay/info'] = before
    await open()
    server['/pay/info'] = since
    await type(field, words)
    await save()
  }
  await meanwhile(adminPaySheet, '#payMin', '20000')
  await meanwhile(adminCryptoSheet, '#cuTON', 'mine')
  await reply(true)
  expect(sent.splice(0)).toEqual([
    ['/admin/settings', { min_topup: '20000' }],
    ['/admin/settings', { crypto_wallets: JSON.stringify([wallet('USDT', 'new'), wallet('TON', 'mine')]) }],
  ])

  // Both have changed the same one: told once, and the question names the card that holds now.
  await meanwhile(adminPaySheet, '#payCard', '6219861099998888')
  expect([trouble()?.includes('مدیرِ دیگری هم این‌ها را عوض کرده: کارت بانکی.'), $('.ui-confirm')]).toEqual([true, null])
  await save()
  expect(await reply(true)).toMatch(/۸۸۸۸.*۴۴۴۴/)
  expect(sent).toEqual([['/admin/settings', { payment_card: '6219861099998888' }]])
})

test('coins: only what changed is asked about, an empty address ends its coin, and the key goes out only when typed', async () => {
  const wallet = (cur: string, net: string): object => ({ cur, net, address: `${cur}-address-1`, enabled: 1 })
  server['/pay/info'] = {
    usd_toman_manual: 98_000,
    usd_toman: 0,
    crypto_wallets: [wallet('USDT', 'BEP20'), wallet('TON', 'TON')],
  }
  await adminCryptoSheet()
  expect([$('.adm-warn')!.textContent!.includes('نرخِ دلار تعیین نشده'), $('#cuDetect')!.dataset.v]).toEqual([true, '1'])
  await type('#cuTON', ' ')
  await save()
  const asked = await reply(true)
  expect([asked!.startsWith('آدرس TON عوض شود؟'), asked!.includes('USDT')]).toEqual([true, false])
  expect(sent[0]![1]).toEqual({ crypto_wallets: JSON.stringify([wallet('USDT', 'BEP20')]) })
})

test('an emptied dollar rate is asked about where nothing takes its place', async () => {
  for (const [usd_rate_mode, question] of [
    ['manual', 'نرخِ دلار خالی بماند؟'],
    ['auto', undefined],
  ]) {
    server['/pay/info'] = { usd_rate_mode, usd_toman_manual: 98_000, usd_toman_auto: 99_000, usd_toman: 98_000 }
    await adminCryptoSheet()
    await type('#cuRate', '')
    await save()
    if (question) expect([await reply(false), sent]).toEqual([expect.stringContaining(question), []])
  }
  expect(sent).toEqual([['/admin/settings', { usd_toman: '0' }]])

  // The market's rate is wanted, and there is none.
  server['/pay/info'] = { usd_rate_mode: 'manual', usd_toman_manual: 98_000, usd_toman: 98_000 }
  await adminCryptoSheet()
  await tap('#cuMode [data-k="auto"]')
  await save()
  expect([await reply(false), sent.length]).toEqual([expect.stringContaining('نرخِ بازار الان در دسترس نیست'), 1])
})

test('a dollar rate with a zero missing is asked about, also one that returns with the manual way', async () => {
  const info = { usd_rate_mode: 'manual', usd_toman_manual: 98_000, usd_toman_auto: 99_000, usd_toman: 98_000 }
  server['/pay/info'] = info
  await adminCryptoSheet()
  await type('#cuRate', '9900')
  await save()
  expect([await reply(false), sent]).toEqual([expect.stringMatching(/۹,۹۰۰[^]*الان ۹۸,۰۰۰/), []])
  await type('#cuRate', '99000')
  await save()
  expect(sent).toEqual([['/admin/settings', { usd_toman: '99000' }]])

  server['/pay/info'] = { ...info, usd_rate_mode: 'auto', usd_toman_manual: 4200, usd_toman: 99_000 }
  await adminCryptoSheet()
  await tap('#cuMode [data-k="manual"]')
  await save()
  expect(await reply(false)).toContain('۴,۲۰۰')
})

test('without an answer there is no form that could save defaults', async () => {
  server['/pay/info'] = refusal('خاموش', 503)
  for (const open of [adminPaySheet, adminCryptoSheet, adminRewardSheet]) {
    await open()
    expect([$('.adm-sh-f')!.hidden, $('.adm-sh-b input')]).toEqual([true, null])
  }
})

const found: FoundService = {
  id: 42,
  email: 'tavo_vip',
  user: { id: 7, display_name: 'سارا' },
  gb: 0,
  days: 30,
  price: 79_000,
  refundable: true,
  refunded: false,
  status: 'active',
}
const whole = { ...found, expiry_at: 2 }
const button = (): HTMLButtonElement => $<HTMLButtonElement>('.adm-primary')!

test('a refund reaches only the service that stands on screen', async () => {
  server['/admin/services/find?q=42'] = { service: found }
  let late: (answer: unknown) => void
  server['/admin/services/find?q=4'] = () =>
    new Promise(resolve => {
      late = resolve
    })
  server['/admin/services/42/live'] = { service: whole }
  server['/admin/services/42/refund'] = { amount: 50_000 }
  adminRefundSheet()
  await type('#rfFind', '۴')
  await settle(350)
  await type('#rfFind', '۴۲')
  await settle(350)
  late!({ service: { ...found, id: 4, email: 'other' } })
  await settle()
  expect([$('.adm-found')!.textContent!.includes('tavo_vip'), button().disabled]).toEqual([true, false])

  // Another key, and the old service can't be meant any more.
  await type('#rfFind', '۴۲۱')
  expect(button().disabled).toBe(true)
  await type('#rfFind', '۴۲')
  await settle(350)

  await type('#rfSum', '79001')
  await tap('.adm-primary')
  expect(trouble()).toContain('حداکثر برابرِ مبلغِ خرید')
  await type('#rfSum', '50000')
  server['/admin/services/42/live'] = { service: { ...whole, expiry_at: 62 } }
  await tap('.adm-primary')
  expect(await reply(true)).toContain('۵۰٬۰۰۰ تومان به کیف‌پول سارا برگردد؟')
  // Paid for again meanwhile, at the same price.
  expect(await reply(true)).toContain('باز هم پولش برگردد؟')
  expect([sent, said(), $('.adm-sheet')]).toEqual([
    [['/admin/services/42/refund', { amount: 50_000, from: { price: 79_000, expiry_at: 62 } }]],
    expect.stringContaining('۵۰,۰۰۰ تومان') as string,
    null,
  ])
})

test('a refund for a closed account doesn’t say that anybody gets the money', async () => {
  server['/admin/services/find?q=42'] = { service: { ...found, closed: true } }
  adminRefundSheet('42')
  await settle(350)
  await tap('.adm-primary')
  expect(await reply(false)).toContain('پول به دستِ کسی نمی‌رسد')
})

test('what was given back once is closed, and says why', async () => {
  server['/admin/services/find?q=42'] = { service: { ...found, refundable: false, refunded: true, status: 'refunded' } }
  adminRefundSheet()
  await type('#rfFind', '42')
  await settle(350)
  expect([$('.adm-found.bad')!.textContent!.includes('قبلاً بازگردانده شده'), button().disabled]).toEqual([true, true])
  await type('#rfFind', '')
  await settle(350)
  expect($('.adm-found')!.hidden).toBe(true)
})

test('a service isn’t called missing because the line is: it is looked for again', async () => {
  server['/admin/services/find?q=42'] = new ApiError('قطع', { offline: true })
  adminRefundSheet()
  await type('#rfFind', '42')
  await settle(350)
  expect($('.adm-found')!.textContent).not.toContain('پیدا نشد')
  server['/admin/services/find?q=42'] = { service: found }
  await tap('.adm-found [data-retry]')
  expect([$('.adm-found')!.textContent!.includes('tavo_vip'), button().disabled]).toEqual([true, false])
})
