import type { Page } from '@playwright/test'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

declare const vesk: { S: typeof S; switchTab(tab: string): void }

/** The staff's list of service cards. */
async function openCards(page: Page): Promise<void> {
  await page.context().request.post('/api/login', { data: { username: 'admin', password: 'vesk-demo' } })
  await installApp(page)
  await page.getByRole('button', { name: 'مدیریت' }).click()
  await page.getByRole('tab', { name: 'سرویس‌ها' }).click()
  await page.locator('#aSvcCards').click()
}
const cards = (page: Page) => page.locator('[data-card]')
const back = (page: Page) => page.getByRole('button', { name: 'بازگشت' }).click()
const toast = (page: Page) => page.locator('.toast')

test('a pasted code is delivered at once, copied as it is, and burned once its buyer has seen it and got the money back', async ({
  browser,
  baseURL,
  page,
}) => {
  await openCards(page)
  await cards(page).filter({ hasText: 'گیفت‌کارتِ بازی' }).locator('[data-edit]').click()
  await page.locator('[data-option="obig"] [data-edit]').click()
  await page.locator('[data-codes]').click()
  await page.locator('#poolCodes').fill('GAME-7Q2X:41\nGAME-ZZ90\nGAME-7Q2X:41')
  await page.getByRole('button', { name: 'افزودن به موجودی' }).click()
  await expect(toast(page)).toHaveText('۲ کد اضافه شد · ۱ تکراری کنار گذاشته شد')

  const context = await browser.newContext({
    baseURL: baseURL!,
    permissions: ['notifications', 'clipboard-read', 'clipboard-write'],
  })
  const customer = await context.newPage()
  const { username } = await signUp(context, 500_000)
  await customer.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(customer)
  await customer.locator('.home').waitFor()
  await customer.evaluate(() => {
    vesk.S.storeSectionNext = 'services'
    vesk.switchTab('store')
  })
  await customer.locator('.svc', { hasText: 'گیفت‌کارتِ بازی' }).click()
  const big = customer.getByRole('radio', { name: 'بزرگ' })
  await expect(big).toContainText('تحویلِ فوری')
  await big.click()
  await customer.waitForTimeout(500)
  await customer.locator('[data-pay]').click()
  await expect(customer.locator('.goods-head')).toContainText('تحویلِ فوری')
  await customer.getByRole('button', { name: 'کپیِ این خط' }).click()
  await expect(toast(customer)).toContainText('کپی شد')
  expect(await customer.evaluate(() => navigator.clipboard.readText())).toBe('GAME-7Q2X:41')

  for (const _ of [1, 2, 3]) {
    await back(page)
    await page.waitForTimeout(400)
  }
  await page.getByRole('button', { name: 'سفارش‌های خدمات صفِ تحویل' }).click()
  await page.getByRole('button', { name: /^تحویل‌شده/ }).click()
  const order = page.locator('[data-order]', { hasText: username })
  await expect(order).toContainText('مشتری دیده')
  await order.getByRole('button', { name: 'بازگشتِ پول' }).click()
  await page.getByRole('button', { name: 'کد کار نکرد' }).click()
  await expect(page.locator('.adm-warn')).toContainText('کدها سوزانده می‌شوند')
  await page.getByRole('button', { name: 'برگرداندنِ پول' }).click()
  await expect(order).toHaveCount(0)
  // The customer's open page tells it, and the money is there.
  await expect(customer.locator('[data-order-page]')).toContainText('کد کار نکرد')
  await expect.poll(() => customer.evaluate(() => vesk.S.me?.wallet_balance)).toBe(500_000)

  const pool = (await (await page.request.get('/api/admin/svc-codes?item=gamecard&option=obig')).json()) as object
  expect(pool).toMatchObject({ codes: [{ code: 'GAME-ZZ90' }], recent: [{ code: 'GAME-7Q2X:41', status: 'burned' }] })
  await context.close()
})

test('nothing typed into a card is lost by Back, Escape or a dead network', async ({ context, page }) => {
  await openCards(page)
  await cards(page).first().locator('[data-edit]').click()
  const name = page.locator('#cardTitle')
  const question = page.locator('.ui-confirm')
  await name.fill('نامِ نیمه‌کاره')
  await expect(page.locator('[data-tile]')).toContainText('نامِ نیمه‌کاره')
  for (const leave of [() => back(page), () => page.keyboard.press('Escape')]) {
    await leave()
    await expect(question).toContainText('تغییرات ذخیره نشده')
    await question.getByRole('button', { name: 'بمان' }).click()
    await expect(name).toHaveValue('نامِ نیمه‌کاره')
  }
  await context.setOffline(true)
  await page.getByRole('button', { name: 'ذخیره', exact: true }).click()
  await expect(page.locator('.adm-err:visible')).toBeVisible()
  await expect(name).toHaveValue('نامِ نیمه‌کاره')
  await context.setOffline(false)
  await back(page)
  await question.getByRole('button', { name: 'بیرون برو' }).click()

  const other = cards(page).nth(1)
  await expect(other).toBeVisible()
  await page.waitForTimeout(400)
  await context.setOffline(true)
  await other.locator('[data-edit]').click()
  const tool = page.locator('.adm-sheet')
  await expect(tool).toContainText('بارگذاری نشد')
  await expect(tool.getByRole('button', { name: 'ذخیره' })).toBeHidden()
  await tool.evaluate(sheet => {
    sheet.dataset.same = 'yes'
  })
  await context.setOffline(false)
  await expect(async () => {
    if (await name.isHidden()) await tool.getByRole('button', { name: 'دوباره' }).click({ timeout: 500 })
    await expect(name).toHaveValue('موسیقیِ بدونِ تبلیغ', { timeout: 3000 })
  }).toPass()
  await expect(tool).toHaveAttribute('data-same', 'yes')
})
