import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

const PIXEL = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')

test('a question with a photo, sent by a double tap over a lost answer, is one ticket; the answer comes by itself and is read without a network', async ({ context, page, server }) => {
  test.setTimeout(60_000)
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
  const send = page.getByRole('button', { name: 'ارسال تیکت' })
  await send.dblclick()
  await expect(page.locator('.sheet .form-error')).not.toBeEmpty()
  await send.click()
  await expect(page.locator('.talk .text')).toHaveText('روی همراه اول')
  const { tickets } = await (await page.request.get('/api/tickets')).json() as { tickets: { id: number }[] }
  expect(tickets).toHaveLength(1)

  await page.request.post('/_control/tickets/answer', { data: { ticket_id: tickets[0]!.id, body: 'حالا امتحان کن' } })
  await expect(page.locator('.talk .text').last()).toHaveText('حالا امتحان کن', { timeout: 15_000 })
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

test('whoever can\'t reach the server still reads what is asked most', async ({ browser, server }) => {
  // A worker would hide the requests from the test.
  const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
  await signUp(context)
  const page = await context.newPage()
  let fail!: () => void
  const failed = new Promise<void>(resolve => { fail = resolve })
  await page.route('**/api/tickets', async route => { await failed; await route.abort() })
  await page.goto('/?go=support')
  const question = page.locator('.faq').nth(1)
  await question.locator('summary').click()
  fail()
  await expect(page.locator('#supportBody')).toContainText('تیکت‌هایت هنوز ذخیره نشده‌اند')
  await expect(question).toHaveAttribute('open')
  await page.getByRole('button', { name: 'همهٔ سؤال‌ها و آموزشِ اتصال' }).click()
  await expect(page.locator('#supportBody')).toHaveCount(0)
})
