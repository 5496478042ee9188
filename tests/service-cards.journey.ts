/*
 * Buys and requests service cards as a new shopper with a known sum in the wallet. What the sheet
 * shows is checked against orders and balance read straight from the server, so a double purchase
 * can't hide behind a correct page. Requests are cut off in the browser with routes, while prices,
 * order steps and the dollar's rate are changed through the server's control addresses.
 */
import type { BrowserContext, Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import type { ServiceOrder } from '../src/goods/types'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

declare const vesk: { app: App; S: typeof S; switchTab(tab: string): void }

/** Somebody new with that much money, before the shelf of service cards. */
async function shopper(context: BrowserContext, page: Page, money: number): Promise<void> {
  await signUp(context, money)
  // Runs before the page's own scripts at every load, so the mark is also there after a reload.
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await page.locator('.home').waitFor()
  await openShelf(page)
}
async function openShelf(page: Page): Promise<void> {
  await page.waitForFunction(() => 'vesk' in globalThis)
  await page.evaluate(() => {
    // Set before the tab is switched, so that the store opens on the services.
    vesk.S.storeSectionNext = 'services'
    vesk.switchTab('store')
  })
  await page.locator('.svc').first().waitFor()
}
/**
 * Part of a title is enough, but it must fit one card only: a click on several matches fails.
 */
const card = (page: Page, title: string) => page.locator('.svc', { hasText: title }).click()
const pay = (page: Page) => page.locator('.sheet [data-pay]')
/**
 * Requests made this way carry the page's session but pass by its routes, so they still reach the
 * server while a test cuts the page off.
 */
const orders = async (page: Page): Promise<ServiceOrder[]> =>
  ((await (await page.request.get('/api/shop/service-orders')).json()) as { orders: ServiceOrder[] }).orders
const balance = async (page: Page): Promise<number> =>
  ((await (await page.request.get('/api/config')).json()) as { me: { wallet_balance: number } }).me.wallet_balance

test('three years of music cost to the Toman what the sheet says; a lost answer and a second tap buy nothing twice', async ({
  context,
  page,
}) => {
  await shopper(context, page, 4_000_000)
  await card(page, 'موسیقیِ')
  await expect(page.locator('[data-total]')).toHaveText('۶۴۳,۰۰۰ تومان')
  for (const _ of [1, 2]) await page.getByRole('button', { name: 'بیشتر', exact: true }).click()
  // Three years cost less than three times one: 3 × 643,000 would be 1,929,000. The sheet has to
  // show the price for the quantity, not a plain product.
  await expect(page.locator('[data-total]')).toHaveText('۱,۸۶۶,۰۰۰ تومان')
  const mail = page.locator('.sheet').getByLabel('ایمیل')
  await mail.fill('sara@example')
  await mail.blur()
  await expect(page.locator('.field.is-bad')).toContainText('ایمیل درست نیست')
  // Paying with a bad address must stop in the form; the server has no order afterwards.
  await pay(page).click()
  await expect(page.locator('.sheet .form-error')).toHaveText('یک مورد را بررسی کن')
  expect(await orders(page)).toHaveLength(0)
  await mail.fill('sara@example.com')

  await page.route(
    '**/api/shop/service-order',
    async route => {
      // The server gets the request and makes the order, then the page is told that the network
      // failed. Only the first request is treated so; a repeat goes through.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await pay(page).dblclick()
  await expect(page.getByText('سفارشت ثبت شد!')).toBeVisible()
  const made = await orders(page)
  expect(made).toMatchObject([{ status: 'pending', price: 1_866_000, qty: 3 }])
  // 4,000,000 less 1,866,000, taken once despite the lost answer and the double tap.
  expect(await balance(page)).toBe(2_134_000)

  // Left unsent on purpose: the question must still be in the box after the order changes to done
  // under it.
  await page.locator('[data-order-page] textarea').fill('کِی آماده است؟')
  // The words hold two lines, a code and a PIN, which become the two rows counted after the
  // reload.
  await page.request.post('/_control/service-orders', {
    data: { id: made[0]!.id, step: 'done', words: 'کد: XK4D\nPIN: 12' },
  })
  await expect(page.locator('.toast')).toContainText('تحویل شد')
  await page.getByRole('button', { name: 'بفرست', exact: true }).click()
  await expect(page.locator('.talk')).toContainText('کِی آماده است؟')
  await page.reload()
  await page.locator('.home').waitFor()
  await page.waitForFunction(() => 'vesk' in globalThis)
  await page.evaluate(id => vesk.app.openServiceOrder(id), made[0]!.id)
  await expect(page.locator('.goods-row')).toHaveCount(2)
})

test('a lost order is put right and paid again: it was made once, and the correction waits to be sent', async ({
  context,
  page,
}) => {
  await shopper(context, page, 1_000_000)
  await card(page, 'موسیقیِ')
  const mail = page.locator('.sheet').getByLabel('ایمیل')
  await mail.fill('sara@exampel.com')
  let isCut = false
  let isSent = false
  // The wallet is cut off together with the order, so the page can't learn from the balance
  // whether the purchase went through. The flag is read at each request, so clearing it later
  // restores both.
  await page.route('**/api/wallet', route => (isCut ? route.abort() : route.continue()))
  await page.route('**/api/shop/service-order', async route => {
    // The first request reaches the server and loses its answer. While the cut lasts, repeats are
    // dropped before they get there; once it is lifted, they pass.
    if (isSent && !isCut) return route.continue()
    if (!isSent) await route.fetch()
    isSent = isCut = true
    await route.abort()
  })
  await pay(page).click()
  await expect(page.locator('.pay-note')).toContainText('شاید همین خرید انجام شده باشد')
  isCut = false
  await mail.fill('sara@example.com')
  await pay(page).click()
  await expect(page.locator('[data-order-page] textarea')).toHaveValue(/ایمیل: sara@example\.com/)
  // Still one order, with the address as first typed; the corrected one waits as a message in the
  // order's page.
  expect(await orders(page)).toMatchObject([{ fields: [{ value: 'sara@exampel.com' }] }])
  // 1,000,000 less a single 643,000.
  expect(await balance(page)).toBe(357_000)
})

test('the dollar rises under an open sheet: the new price is shown, and nothing is paid before a second yes', async ({
  context,
  page,
}) => {
  await shopper(context, page, 1_000_000)
  await card(page, 'گیفت‌کارتِ فروشگاه')
  await page.getByRole('radio', { name: 'ترکیه' }).click()
  // The card costs 2.5 times the rate: 245,000 at 98,000, 300,000 at 120,000 and 350,000 at
  // 140,000.
  await expect(page.locator('[data-total]')).toHaveText('۲۴۵,۰۰۰ تومان')
  await page.request.post('/_control/settings', { data: { usd_toman: 120_000 } })
  await pay(page).click()
  await expect(page.locator('[data-total]')).toHaveText('۳۰۰,۰۰۰ تومان')
  await expect(page.locator('.sheet .form-error')).toContainText('نرخِ جدیدِ دلار')
  // Once more, at the last moment.
  await page.route(
    '**/api/shop/service-order',
    async route => {
      // The rate rises while the order is already on its way, so the sheet can't have noticed; the
      // order must come back unpaid with the new price.
      await page.request.post('/_control/settings', { data: { usd_toman: 140_000 } })
      await route.continue()
    },
    { times: 1 },
  )
  await page.waitForTimeout(500)
  await pay(page).click()
  await expect(page.locator('[data-total]')).toHaveText('۳۵۰,۰۰۰ تومان')
  expect(await balance(page)).toBe(1_000_000)
  await page.waitForTimeout(500)
  await pay(page).click()
  await expect(page.locator('.goods')).toContainText('TRIAL-')
  expect(await balance(page)).toBe(650_000)
  // The rate belongs to the server and not to this shopper, so it is put back to 98,000.
  await page.request.post('/_control/settings', { data: { usd_toman: 98_000 } })
})

test('a short wallet leads to a top-up; the form waits through a reload, and the next account never sees it', async ({
  context,
  page,
}) => {
  await shopper(context, page, 100_000)
  await card(page, 'موسیقیِ')
  const mail = page.locator('.sheet').getByLabel('ایمیل')
  await mail.fill('sara@example.com')
  await pay(page).click()
  // 643,000 less the 100,000 in the wallet leaves 543,000 Toman, which is 5,430,000 Rial.
  await expect(page.locator('#topupRial')).toHaveValue('۵,۴۳۰,۰۰۰')
  await page.reload()
  await page.locator('.home').waitFor()
  await openShelf(page)
  await card(page, 'موسیقیِ')
  await expect(mail).toHaveValue('sara@example.com')
  // A new account in the same browser context, where storage outlives the change; the kept form
  // must not pass to the new owner.
  await signUp(context)
  await page.reload()
  await page.locator('.home').waitFor()
  await openShelf(page)
  await card(page, 'موسیقیِ')
  await expect(mail).toHaveValue('')
})

/** Asks for a price; the request arrives, and its answer gets lost. */
async function askUnanswered(page: Page): Promise<void> {
  await card(page, 'خرید از سایت‌های خارجی')
  await page.locator('.sheet').getByLabel('لینک').fill('books.example/1')
  await page.route(
    '**/api/shop/service-quote',
    async route => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await page.locator('[data-send]').click()
  // Waits until the page has noticed the loss, so the next step really is a second attempt.
  await expect(page.locator('.sheet .form-error')).not.toHaveText('')
}

test('a price is asked for, named while its page is open, paid, and paid back', async ({ context, page }) => {
  await shopper(context, page, 500_000)
  await askUnanswered(page)
  await page.locator('[data-send]').click()
  await expect(page.locator('[data-order-page]')).toContainText('منتظرِ اعلامِ قیمت')
  const [order, ...more] = await orders(page)
  // Sending again must lead to the request that had arrived, not make another.
  expect(more).toHaveLength(0)
  // The price has to appear in the open page without a reload, so the socket must be up before it
  // is named.
  await page.waitForFunction(() => vesk.S.socket?.connected)
  await page.request.post('/_control/service-orders', { data: { id: order!.id, step: 'quoted', price: 320_000 } })
  await expect(page.locator('[data-price]')).toHaveText('۳۲۰,۰۰۰')
  await page.waitForTimeout(500)
  await pay(page).click()
  await expect(page.locator('.way .now')).toHaveText(/پرداخت/)
  // 500,000 less 320,000; cancelling brings the full sum back.
  expect(await balance(page)).toBe(180_000)
  await page.getByRole('button', { name: 'لغو و بازگشتِ پول' }).click()
  await page.getByRole('button', { name: 'لغو کن' }).click()
  await expect(page.locator('[data-order-page]')).toContainText('به کیف‌پولت برگشت')
  expect(await balance(page)).toBe(500_000)
})

test('a price that was declined can be asked for again, though the first answer got lost', async ({
  context,
  page,
}) => {
  await shopper(context, page, 0)
  await askUnanswered(page)
  await page.reload()
  const [first] = await orders(page)
  await page.request.post('/_control/service-orders', { data: { id: first!.id, step: 'declined', words: 'نمی‌شود' } })
  await openShelf(page)
  await card(page, 'خرید از سایت‌های خارجی')
  // The link isn't typed again: the form must have kept it through the reload.
  await page.locator('[data-send]').click()
  await expect(page.locator('[data-order-page]')).toContainText('منتظرِ اعلامِ قیمت')
  // Two, unlike the repeat of an open request: one that was declined must not stand in for the new
  // one.
  expect(await orders(page)).toHaveLength(2)
})

test('what has no price is asked for in a chat, where the request waits unsent', async ({ context, page }) => {
  await shopper(context, page, 0)
  await card(page, 'شمارهٔ بین‌المللی')
  await page.getByRole('button', { name: 'ثبت درخواست', exact: true }).click()
  await expect(page.locator('#composer textarea, #msgInput').first()).toHaveValue(/^سلام، درخواستِ «شمارهٔ بین‌المللی»/)
})
