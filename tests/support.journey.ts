import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

declare const vesk: { S: typeof S; switchTab(tab: string): void }

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('a question with a photo, sent by a double tap over a lost answer, is one ticket; the answer comes by itself and is read without a network', async ({
  context,
  page,
  server,
}) => {
  await signUp(context)
  await installApp(page, '/?go=support')
  await page.getByRole('button', { name: 'تیکت جدید' }).click()
  await page.getByLabel('موضوع').fill('وصل نمی‌شوم')
  await page.getByLabel('متن پیام').fill('روی همراه اول')
  // Closed by accident: the words are still there.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'تیکت جدید' }).click()
  await expect(page.getByLabel('متن پیام')).toHaveValue('روی همراه اول')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'افزودن عکس' }).click()
  await (await chooser).setFiles({ name: 'a.png', mimeType: 'image/png', buffer: PIXEL })
  await expect(page.locator('.preview')).toHaveCount(1)
  let lost = false
  await page.route('**/api/tickets', async route => {
    if (route.request().method() !== 'POST' || lost) return route.continue()
    lost = true
    await route.fetch()
    await route.abort()
  })
  await page.getByRole('button', { name: 'ارسال تیکت' }).dblclick()
  await expect(page.locator('.sheet .form-error')).toContainText('خودش فرستاده می‌شود')
  await expect(page.locator('.talk .text')).toHaveText('روی همراه اول')
  const { tickets } = (await (await page.request.get('/api/tickets')).json()) as { tickets: { id: number }[] }
  expect(tickets).toHaveLength(1)

  await page.request.post('/_control/tickets/answer', { data: { ticket_id: tickets[0]!.id, body: 'حالا امتحان کن' } })
  await expect(page.locator('.talk .text').last()).toHaveText('حالا امتحان کن')
  // A phone's keyboard opens.
  await page.setViewportSize({ width: 390, height: 400 })
  await expect(page.locator('.talk .text').last()).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('Escape')
  await expect(page.locator('.ticket-card')).toBeVisible()
  await server.down()
  await page.goto('/?go=support')
  await page.locator('.ticket-card').click()
  await expect(page.locator('.talk .text')).toHaveCount(2)
})

test("whoever can't reach the server still reads what is asked most", async ({ browser, server }) => {
  // A worker would hide the requests from the test.
  const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
  await signUp(context)
  const page = await context.newPage()
  let fail!: () => void
  const failed = new Promise<void>(resolve => {
    fail = resolve
  })
  await page.route('**/api/tickets', async route => {
    await failed
    await route.abort()
  })
  await page.goto('/?go=support')
  const question = page.locator('.faq').nth(1)
  await question.locator('summary').click()
  fail()
  await expect(page.locator('#supportBody')).toContainText('تیکت‌های قبلی‌ات هنوز روی این دستگاه نیستند')
  await expect(question).toHaveAttribute('open')
  await page.getByRole('button', { name: 'همهٔ سؤال‌ها و آموزشِ اتصال' }).click()
  await expect(page.locator('#supportBody')).toHaveCount(0)
})

test('a reply is in the ticket once, though its answer is lost and support answers in between; what was written without a network goes out at the next start', async ({
  browser,
  server,
}) => {
  const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
  await signUp(context)
  const { id } = (await (
    await context.request.post('/api/tickets', { data: { subject: 'اتصال', body: 'وصل نمی‌شوم' } })
  ).json()) as { id: number }
  const page = await context.newPage()
  await page.goto('/?go=support')
  await page.locator('.ticket-card').click()
  let lost = false
  await page.route('**/api/tickets/*/reply', async route => {
    if (lost) return route.continue()
    lost = true
    await route.fetch()
    await context.request.post('/_control/tickets/answer', { data: { ticket_id: id, body: 'درست شد؟' } })
    await route.abort()
  })
  const words = page.locator('.talk .text')
  const field = page.getByLabel('پاسخ', { exact: true })
  const send = page.getByRole('button', { name: 'ارسال', exact: true })
  await field.fill('بله')
  await send.dblclick()
  await expect(page.getByText('در انتظار ارسال')).toBeVisible()
  await expect(words).toHaveText(['وصل نمی‌شوم', 'بله', 'درست شد؟'])
  await expect(page.getByText('در انتظار ارسال')).toHaveCount(0)

  await server.down()
  for (const typed of ['بله', 'ممنون']) {
    await field.fill(typed)
    await send.click()
  }
  await expect(words).toHaveCount(5)
  await page.keyboard.press('Escape')
  await page.evaluate(() => vesk.switchTab('profile'))
  await page.getByRole('button', { name: 'خروج از حساب' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('نفرستاده‌ای پاک می‌شود')
  await page.close()
  await server.up()
  await (await context.newPage()).goto('/')
  await expect
    .poll(async () =>
      (
        (await (await context.request.get(`/api/tickets/${id}`)).json()) as { messages: { body: string }[] }
      ).messages.map(({ body }) => body),
    )
    .toEqual(['وصل نمی‌شوم', 'بله', 'درست شد؟', 'بله', 'ممنون'])
})

test('a pasted link widens neither its ticket nor the page', async ({ context, page }) => {
  await signUp(context)
  await context.request.post('/api/tickets', {
    data: { subject: 'این لینک کار نمی‌کند '.repeat(5).trim(), body: `vless://${'a'.repeat(300)}` },
  })
  await page.goto('/?go=support')
  const card = page.locator('.ticket-card')
  await expect(card).toBeVisible()
  expect(await card.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)
})

test('an alert leaves the head of an open tool free', async ({ browser, context, page, server }) => {
  await context.request.post('/api/login', { data: { username: 'admin', password: 'vesk-demo' } })
  await installApp(page)
  await page.waitForFunction(() => vesk.S.socket?.connected)
  await page.evaluate(() => vesk.switchTab('admin'))
  await page.locator('[data-tool="aTopups"]').first().click()
  const customer = await browser.newContext({ baseURL: server.address })
  await signUp(customer)
  await customer.request.post('/api/tickets', { data: { subject: 'اتصال', body: 'وصل نمی‌شوم' } })
  await expect(page.locator('.admin-alert.show')).toContainText('تیکت جدید')
  await page.locator('[data-adm-x]').click({ timeout: 2000 })
  await page.locator('.admin-alert.show').click()
  await expect(page.locator('.adm-sh-t')).toHaveText('هشدارهای سیستم')
})
