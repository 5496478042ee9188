import { expect, test } from './helpers/journey'
import { chatOf, ready, signUp } from './helpers/people'
import { installApp } from './helpers/worker'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'

declare const vesk: { app: App; S: typeof S }

test('a file that no longer fits leads to the paid tier, which is bought once over a lost answer; then the file goes', async ({
  context,
  page,
  browser,
  server,
}) => {
  const api = page.request
  const set = (settings: object): Promise<unknown> => api.post('/_control/settings', { data: settings })
  await set({
    signup_bonus: 500_000,
    pro_enabled: true,
    pro_media_on: true,
    quota_free_mb: 1,
    quota_pro_mb: 100,
    pro_plans: JSON.stringify([{ days: 30, price: 99_000 }]),
  })
  const { id } = await signUp(context)
  const other = await browser.newContext({ baseURL: server.address })
  const friend = await signUp(other)
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  const upload = (): ReturnType<typeof api.post> =>
    api.post('/api/upload', {
      multipart: { file: { name: 'a.bin', mimeType: 'application/octet-stream', buffer: Buffer.alloc(1_500_000) } },
    })
  expect((await upload()).ok()).toBe(false)
  await ready(page)
  const notes = await chatOf({ page }, { page, id })
  await page.evaluate(
    id =>
      vesk.app.sendFile(
        new File([new Uint8Array(1_500_000)], 'a.bin'),
        {},
        vesk.S.chats.find(chat => chat.id === id),
      ),
    notes,
  )
  await expect(page.locator('.pro-why')).toContainText('از حجمِ این ماهت مانده')
  // On an iPhone the button's foot is higher, and may not lie over what is promised.
  await page.evaluate(() => document.documentElement.style.setProperty('--safe-bottom', '34px'))
  await page.getByText('بی‌اجازه‌ات پولی کم نمی‌شود').click({ trial: true })
  let lost = false
  await page.route('**/api/pro/buy', async route => {
    if (lost) return route.continue()
    lost = true
    await route.fetch()
    await route.abort()
  })
  await page.locator('[data-pay]').dblclick()
  await expect(page.locator('.sheet')).toHaveCount(0)
  await page.evaluate(id => vesk.app.openChat(id), notes)
  await page.getByRole('button', { name: 'ارسالِ دوباره' }).click()
  await expect(page.locator('[data-file]')).toBeVisible()
  const { balance } = (await (await api.get('/api/wallet')).json()) as { balance: number }
  expect(balance).toBe(401_000)

  // The friend gets some too, and hears of it.
  await page.evaluate(([id]) => vesk.app.openProGift({ id: id!, display_name: 'مامان' }), [friend.id])
  // Nobody taps this soon: the purchase before may just be settling, and then a tap doesn't count.
  await page.waitForTimeout(500)
  await page.getByRole('button', { name: /^هدیه با کیف پول/ }).click()
  await expect(page.locator('.sheet')).toHaveCount(0)
  expect(await (await other.request.get('/api/pro/status')).json()).toMatchObject({
    pro: { active: true, days_left: 30 },
  })
  await set({ signup_bonus: 0, pro_enabled: false, pro_media_on: false })
})
