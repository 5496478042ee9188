/*
 * Follows a customer's top-up request into the staff console and checks that others are kept out
 * of it. The customer and the admin have separate browser contexts, so their logins don't mix. The
 * console page stays open while the customer acts through the API, so the waiting count has to
 * rise without a reload, and the log then leads to that person.
 */
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

declare const vesk: { switchTab(tab: string): void }

test('what a customer does reaches the staff: the count rises by itself, and the log leads to the person', async ({
  browser,
  baseURL,
  context,
  page,
}) => {
  // An older receipt that is approved in the same moment would hide the rise.
  await context.request.post('/_control/settings', { data: { receipt_autoapprove: '0' } })
  const customer = await browser.newContext({ baseURL: baseURL! })
  const { username, id } = await signUp(customer)
  await context.request.post('/api/login', { data: { username: 'admin', password: 'vesk-demo' } })
  await installApp(page)
  await page.getByRole('button', { name: 'مدیریت' }).click()
  const waiting = page.locator('[data-tool="aTopups"] .tag')
  // Taken before the request, since other receipts may be waiting already: the journey compares
  // and expects no fixed number.
  const before = await waiting.textContent()
  await customer.request.post('/api/wallet/topup', { data: { amount: 123_000, method: 'card' } })
  await expect(waiting).not.toHaveText(before!)

  await page.getByRole('tab', { name: 'سیستم' }).click()
  await page.locator('#aActivity').click()
  // The amount was sent as a plain number, and the search has to find it by its Persian digits.
  await page.getByRole('searchbox', { name: 'جستجو در لاگ' }).fill('۱۲۳۰۰۰')
  await expect(page.locator('.adm-log')).toHaveCount(1)
  await page.locator('.adm-log [data-person]').click()
  await expect(page.locator('.adm-sheet')).toContainText(`@${username}`)
  await page.getByRole('tab', { name: 'فعالیت' }).click()
  await expect(page.locator('.adm-log').filter({ hasText: 'درخواستِ شارژِ ۱۲۳٬۰۰۰ تومان داد' })).toBeVisible()
  // Going back from the person must restore the search with its words and its single result.
  await page.getByRole('button', { name: 'بازگشت' }).click()
  await expect(page.getByRole('searchbox', { name: 'جستجو در لاگ' })).toHaveValue('۱۲۳۰۰۰')
  await expect(page.locator('.adm-log')).toHaveCount(1)
  await page.getByRole('button', { name: 'بستن' }).click()

  await page.locator('#admQ').fill(`#${id}`)
  await expect(page.locator('#admResults .adm-user')).toContainText(`@${username}`)
})

test('whoever isn’t staff finds no way into the console', async ({ context, page }) => {
  await signUp(context)
  const asked: string[] = []
  // Listening starts before the app loads, so a console request made during start-up would be
  // caught too.
  page.on('request', request => {
    if (request.url().includes('/api/admin/')) asked.push(request.url())
  })
  await installApp(page)
  await expect(page.getByRole('button', { name: 'مدیریت' })).toHaveCount(0)
  // Switches past the missing button. That the home screen goes shows that the call took effect,
  // so the empty result below means something.
  await page.evaluate(() => vesk.switchTab('admin'))
  await expect(page.locator('.home')).toHaveCount(0)
  // The console's code would have to load first.
  await page.waitForTimeout(1000)
  expect([await page.locator('#admBody').count(), asked]).toEqual([0, []])
})
