import type { Page } from '@playwright/test'
import { expect, test } from './helpers/journey'
import { ready, signUp } from './helpers/people'
import { Phone } from './helpers/phone'
import { installApp } from './helpers/worker'

const openWallet = async (page: Page): Promise<void> => {
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await ready(page)
  await page.locator('#nav [data-tab="wallet"]').click()
  await expect(page.locator('.balance-figure')).toHaveText('۰ تومان')
}
const askFor = async (page: Page, rial: string): Promise<void> => {
  await page.getByRole('button', { name: 'افزایش موجودی' }).click()
  await page.getByLabel('یا مبلغِ دلخواه').fill(rial)
}

test('typed Rial become a request, its receipt is sent, and the approved money appears by itself', async ({
  page,
  server,
  context,
}) => {
  const { id } = await signUp(context)
  await openWallet(page)
  const other = await context.newPage()
  await openWallet(other)
  await askFor(other, '500000')

  await askFor(page, '۱۲۳٬۴۵۶')
  await page.getByRole('button', { name: 'ادامه — شارژِ ۱۲,۳۴۵ تومان' }).dblclick()
  await expect(page.getByText('= ۱۲,۳۴۵ تومان شارژ')).toBeVisible()

  // The other page doesn't know of it yet.
  await other.getByRole('button', { name: 'ادامه — شارژِ ۵۰,۰۰۰ تومان' }).click()
  await expect(other.getByRole('dialog', { name: 'یک درخواستِ شارژِ باز داری' })).toContainText('۱۲,۳۴۵ تومان')

  await page.getByRole('button', { name: 'ثبت رسید' }).click()
  await expect(page.getByRole('alert')).toHaveText('عکسِ رسید را حتماً بفرست — بدونِ رسید امکانِ تأیید نیست')
  await page
    .getByLabel('عکسِ رسید را انتخاب کن')
    .setInputFiles({ name: 'shot.png', mimeType: 'image/png', buffer: Buffer.from('no picture at all') })
  await page.getByRole('button', { name: 'ثبت رسید' }).click()
  await expect(page.getByRole('alert')).toHaveText('رسید باید عکس باشد')
  await page
    .getByLabel('رسید انتخاب شد')
    .setInputFiles({ name: 'shot.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await expect(page.locator('.receipt-view img')).toBeVisible()
  await page.getByRole('button', { name: 'ثبت رسید' }).click()
  await expect(page.getByText('رسیدت ثبت شد')).toBeVisible()
  await expect(page.getByText('رسیدت به دستمان رسید — در حالِ بررسی')).toBeVisible()

  const { topups } = (await (await page.request.get(`${server.address}/_control/records`)).json()) as {
    topups: { list: { id: number; user_id: number }[] }
  }
  const [mine, ...more] = topups.list.filter(topup => topup.user_id === id)
  expect(more).toEqual([])
  await page.request.post(`${server.address}/_control/topups/review`, { data: { id: mine!.id } })
  await expect(page.locator('.balance-figure')).toHaveText('۱۲,۳۴۵ تومان')
  await expect(page.locator('.transactions')).toContainText('شارژ کیف پول')
  await expect(other.getByRole('dialog', { name: 'این شارژ تأیید شد' })).toContainText('۱۲,۳۴۵ تومان')
  await expect(page.getByText('درخواستِ شارژِ باز')).toHaveCount(0)
})

test('the browser is killed while it asks for a top-up: there is one request, and the next tap leads to it', async ({
  server,
}) => {
  const phone = await Phone.of('alex', server.address)
  const control = (method: string, body?: object): Promise<Response> =>
    fetch(`${server.address}/_control/mishaps`, {
      method,
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
  try {
    let page = await phone.start()
    const amount = async (): Promise<void> => {
      await page.locator('#nav [data-tab="wallet"]').click()
      await page.getByRole('button', { name: 'افزایش موجودی' }).click()
    }
    await amount()
    await page.getByRole('button', { name: '۵۰ هزار' }).click()
    await control('POST', { path: '/api/wallet/topup', kind: 'delay', ms: 500 })
    const asked = page.waitForRequest('**/api/wallet/topup')
    await page.getByRole('button', { name: 'ادامه — شارژِ ۵۰,۰۰۰ تومان' }).click()
    await asked
    await phone.kill()
    await control('DELETE')
    page = await phone.start()
    await amount()
    await expect(page.getByRole('dialog', { name: 'یک درخواستِ شارژِ باز داری' })).toContainText('۵۰,۰۰۰ تومان')
  } finally {
    await phone.end()
  }
})

test('on a narrow phone no sum is cut off, and a notice leaves the button under it in reach', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await page.request.post('/api/login', { data: { username: 'sara', password: 'vesk-demo' } })
  // Other journeys may have left her a request, and there is only ever one.
  const { topups } = (await (await page.request.get('/api/wallet')).json()) as {
    topups: { id: number; status: string }[]
  }
  for (const { id } of topups.filter(({ status }) => status === 'pending'))
    await page.request.delete(`/api/wallet/topup/${id}`)
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await page.locator('#nav [data-tab="wallet"]').click()
  await expect(page.locator('.transactions .row-line').first()).toContainText(/موجودی: [۰-۹,]+ تومان/)
  const cut = await page
    .locator('.transactions :is(.row-title, .row-line)')
    .evaluateAll(lines => lines.filter(line => line.scrollWidth > line.clientWidth).length)
  expect(cut).toBe(0)

  await askFor(page, '500000')
  await page.getByRole('button', { name: 'ادامه — شارژِ ۵۰,۰۰۰ تومان' }).click()
  await page.getByRole('button', { name: 'کپیِ مبلغ' }).click()
  const notice = page.locator('.toast')
  await expect(notice).toHaveText('مبلغ کپی شد')
  expect(
    await notice.evaluate(element => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return document.elementFromPoint(x + width / 2, y + height / 2)!.className
    }),
    'it covers none of the buttons that come next',
  ).toBe('sheet-overlay')
})

test('without the server the balance is unknown and nothing is asked for; it comes back by itself', async ({
  page,
  server,
  context,
}) => {
  await signUp(context)
  await openWallet(page)
  await page.getByRole('button', { name: 'افزایش موجودی' }).click()
  await page.getByRole('button', { name: '۵۰ هزار' }).click()
  await server.down()
  const next = page.getByRole('button', { name: 'ادامه — شارژِ ۵۰,۰۰۰ تومان' })
  await next.click()
  await expect(page.getByText(/اتصال به سرور برقرار نشد|شارژ کیف پول به اینترنت نیاز دارد/).first()).toBeVisible()
  await expect(page.getByLabel('یا مبلغِ دلخواه')).toHaveValue('۵۰۰,۰۰۰')

  await page.reload()
  await page.locator('#nav [data-tab="wallet"]').click()
  await expect(page.locator('.balance-figure')).toHaveText('—')
  await expect(page.locator('.balance-card')).toContainText('آفلاین')
  await server.up()
  await expect(page.locator('.balance-figure')).toHaveText('۰ تومان')
})

test('the link is on the clipboard before an outside app is opened; a missing app is no dead end', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['notifications', 'clipboard-read', 'clipboard-write'])
  await signUp(context)
  const { sub_url } = (await (await context.request.post('/api/test-account/claim')).json()) as { sub_url: string }
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await page.evaluate(() => vesk.switchTab('myconfigs'))
  await page.locator('.service [data-open]').first().click()
  await page.getByRole('button', { name: 'اتصال در برنامه' }).click()
  await page.getByRole('dialog', { name: 'اتصال در برنامه' }).getByRole('button', { name: 'Hiddify' }).click()
  await expect(page.getByRole('dialog', { name: 'Hiddify باز نشد' })).toContainText('Add from clipboard')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(sub_url)
  // The browser asks whether to open the outside address, and keeps real taps and keys to itself meanwhile.
  await page.getByRole('button', { name: 'برنامهٔ دیگری انتخاب کن' }).dispatchEvent('click')
  await expect(page.getByRole('button', { name: 'v2rayNG' })).toBeVisible()
})

declare const vesk: { switchTab(tab: string): void }
