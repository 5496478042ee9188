import type { Page } from '@playwright/test'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { buyPlan, reader } from './helpers/people'
import type { OwnServer } from './helpers/server'
import { installApp } from './helpers/worker'

declare const vesk: { S: typeof S; switchTab(tab: string): void }

async function people(page: Page): Promise<void> {
  expect((await page.request.post('/api/login', { data: { username: 'admin', password: 'vesk-demo' } })).ok()).toBe(
    true,
  )
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await page.evaluate(() => vesk.switchTab('admin'))
  await page.getByRole('tab', { name: 'کاربران' }).click()
}
const mishap = (server: OwnServer, path: string, kind: string): Promise<Response> =>
  fetch(`${server.address}/_control/mishaps`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ path, kind }),
  })
const clear = (server: OwnServer): Promise<Response> =>
  fetch(`${server.address}/_control/mishaps`, { method: 'DELETE' })
const yes = (page: Page, name: string): Promise<void> =>
  page.getByRole('alertdialog').getByRole('button', { name }).click()

test('a credit for many whose answer got lost reaches each once, on their open pages; whoever is banned is out', async ({
  page,
  browser,
  server,
}) => {
  const [one, two] = [await reader(browser, server), await reader(browser, server)]
  await people(page)
  await page.getByRole('button', { name: 'انتخابِ گروهی' }).click()
  for (const { id } of [one, two]) await page.locator(`.adm-user[data-uid="${id}"]`).click()
  await page.getByRole('button', { name: 'عملیات' }).click()
  await page.getByRole('button', { name: 'شارژ یا کسرِ کیف‌پول' }).click()
  await page.getByLabel('مبلغ برای هر نفر').fill('۴۰۰۰۰')
  await mishap(server, '/api/admin/users/bulk', 'mute')
  const apply = page.getByRole('button', { name: 'اعمال روی ۲ کاربر' })
  await apply.click()
  await yes(page, 'انجام بده')
  await expect(page.locator('.adm-err:visible')).toBeVisible()
  await clear(server)
  await apply.click()
  await yes(page, 'انجام بده')
  await expect(page.locator('.sheet-overlay')).toHaveCount(0)
  for (const customer of [one, two]) {
    await customer.page.waitForFunction(() => vesk.S.me?.wallet_balance === 40_000)
    // The page showed that sum after the first try already.
    expect(await (await customer.page.request.get('/api/wallet')).json()).toMatchObject({ balance: 40_000 })
  }

  await page.locator(`.adm-user[data-uid="${one.id}"]`).click()
  await page.locator('.adm-sheet').getByRole('button', { name: 'بیشتر' }).click()
  await page.getByRole('button', { name: 'مسدود کردن' }).click()
  await expect(page.getByText('این حساب مسدود است.')).toBeVisible()
  await expect(one.page.getByRole('button', { name: 'ورود / ثبت‌نام' })).toBeVisible()
  expect(await two.page.evaluate(() => vesk.S.guest)).toBe(false)
})

test('a report put aside can be taken back; the server hears of it only after that', async ({ page }) => {
  await people(page)
  const told: string[] = []
  page.on('request', request => {
    if (request.url().endsWith('/resolve')) told.push(request.postData() ?? '')
  })
  await page.getByRole('button', { name: 'گزارش تخلف' }).click()
  const cards = page.locator('.adm-queue:visible')
  await expect(cards.first()).toBeVisible()
  const count = await cards.count()
  await cards.first().getByRole('button', { name: 'نادیده گرفتن' }).click()
  await expect(cards).toHaveCount(count - 1)
  await page.getByText('گزارش کنار گذاشته شد').click()
  await expect(cards).toHaveCount(count)
  await cards.first().getByRole('button', { name: 'نادیده گرفتن' }).click()
  await page.getByRole('button', { name: 'بستن' }).click()
  expect(told).toEqual([])
  await expect.poll(() => told, { timeout: 8000 }).toEqual(['{"action":"dismiss"}'])
})

test('two of the staff don’t give the same money twice, and end nothing that its owner has just paid for', async ({
  page,
  browser,
  server,
}) => {
  const { page: customer, id } = await reader(browser, server)
  const colleague = await (await browser.newContext({ baseURL: server.address })).newPage()
  const primary = (one: Page): Promise<void> => one.locator('.adm-primary').click()
  for (const one of [page, colleague]) {
    await people(one)
    await one.locator(`.adm-user[data-uid="${id}"]`).click()
    await one.getByRole('button', { name: 'شارژ / کسر' }).click()
    await one.getByLabel('مبلغ').fill('265000')
  }
  for (const one of [colleague, page]) {
    await primary(one)
    await yes(one, 'اضافه کن')
    if (one === colleague) await customer.waitForFunction(() => vesk.S.me?.wallet_balance === 265_000)
  }
  await expect(page.getByRole('alertdialog')).toContainText('۲۶۵,۰۰۰ تومان اضافه شد')
  await yes(page, 'انصراف')

  const service = await buyPlan(customer)
  await colleague.getByRole('tab', { name: /سرویس‌ها \(/ }).click()
  await colleague.locator(`[data-svc="${service.id}"] [data-open]`).click()
  const remove = colleague.getByRole('button', { name: 'حذفِ سرویس' })
  await remove.waitFor()
  const more = { mode: 'add', gb: 10, days: 7, order_key: `more-days-${service.id}` }
  expect((await customer.request.post(`/api/services/${service.id}/renew`, { data: more })).ok()).toBe(true)
  await remove.click()
  await yes(colleague, 'حذفِ سرویس')
  await expect(colleague.getByRole('alertdialog')).toContainText(/قبلاً: ۲۰ گیگ[^]*الان: ۳۰ گیگ/)
  await yes(colleague, 'انصراف')
  await expect(colleague.locator('.adm-svc-h')).toContainText('۳۰ گیگ')
  expect(await (await customer.request.get('/api/services')).json()).toMatchObject({ services: [{ id: service.id }] })
})
