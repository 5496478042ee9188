import type { Page } from '@playwright/test'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'

declare const vesk: { S: typeof S; switchTab(tab: string): void }

// A worker would hide the requests from the test.
test.use({ serviceWorkers: 'block' })
// Rooms that nobody waits for are still on their way.
test.afterEach(({ page }) => page.unrouteAll({ behavior: 'ignoreErrors' }))

/** Of the files that hold these words, the first to be asked for never comes. Gives the broken ones by their words. */
async function breakFirst(page: Page, ...words: string[]): Promise<Map<string, string>> {
  const broken = new Map<string, string>()
  await page.route(/\/assets\/.+\.(js|css)$/, async route => {
    const url = route.request().url()
    const answer = await route.fetch()
    const text = await answer.text()
    for (const word of words) if (text.includes(word) && !broken.has(word)) broken.set(word, url)
    await ([...broken.values()].includes(url) ? route.abort() : route.fulfill({ response: answer }))
  })
  return broken
}

test('a customer buys from the service cards though their script, their rules and their styles are broken', async ({
  context,
  page,
}) => {
  const broken = await breakFirst(page, '/shop/service-order', 'فقط عدد بنویس', '.svc-list')
  await signUp(context, 700_000)
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await page.goto('/')
  await page.locator('.home').waitFor()
  await page.waitForFunction(() => 'vesk' in globalThis)
  await page.evaluate(() => {
    vesk.S.storeSectionNext = 'services'
    vesk.switchTab('store')
  })
  await page.locator('.svc', { hasText: 'موسیقیِ' }).click()
  await page.locator('.sheet').getByLabel('ایمیل').fill('sara@example.com')
  await page.waitForTimeout(500)
  await page.locator('[data-pay]').click()
  await expect(page.getByText('سفارشت ثبت شد!')).toBeVisible()
  await expect(page.locator('[data-order-page]')).toContainText('سفارشت در صف است')
  expect(await (await page.request.get('/api/shop/service-orders')).json()).toMatchObject({
    orders: [{ status: 'pending', price: 643_000 }],
  })
  expect(new Set(broken.values()).size).toBe(3)
})

test('staff edit a service card though the console’s script and styles are broken', async ({ context, page }) => {
  // The editor draws what customers will see with their own script: that one is broken too.
  const broken = await breakFirst(page, '/admin/svc-cards/save', '.adm-stage', '/shop/service-order')
  await context.request.post('/api/login', { data: { username: 'admin', password: 'vesk-demo' } })
  await page.goto('/')
  await page.getByRole('button', { name: 'مدیریت' }).click()
  await page.getByRole('tab', { name: 'سرویس‌ها' }).click()
  await page.locator('#aSvcCards').click()
  await page.locator('[data-card] [data-edit]').first().click()
  const line = page.locator('#cardDesc')
  const words = `با فایل‌های یدکی، ${Date.now()}`
  await line.fill(words)
  await expect(page.locator('[data-tile]')).toContainText(words)
  await page.getByRole('button', { name: 'ذخیره', exact: true }).click()
  await expect(page.locator('.toast')).toContainText('کارت ذخیره شد')
  expect(await (await page.request.get('/api/admin/svc-cards')).text()).toContain(words)
  expect(broken.size).toBe(3)
})
