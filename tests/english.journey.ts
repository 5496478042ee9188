import { expect, WHOLE_BROWSER, test } from './helpers/journey'
import { installApp, push } from './helpers/worker'

declare const vesk: { switchTab(tab: string): void }

test.use({ locale: 'en-US', ...WHOLE_BROWSER })

test('the choice of language outlasts restarts, also without a network, and the notices follow it', async ({
  page,
  server,
}) => {
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await page.request.post('/api/login', { data: { username: 'reza', password: 'vesk-demo' } })
  await installApp(page)
  const choose = async (language: string): Promise<void> => {
    await page.evaluate(() => vesk.switchTab('profile'))
    await page.getByRole('button', { name: 'زبان / Language' }).click()
    await page.getByRole('menuitem', { name: language }).click()
  }
  const notice = async (): Promise<string | undefined> => {
    await push(page, { title: 'گفتگو', body: '📷 عکس', chat_id: 12 })
    return page.evaluate(async () => {
      const [shown] = await (await navigator.serviceWorker.ready).getNotifications()
      return `${shown?.title}: ${shown?.body}`
    })
  }
  await choose('English')
  await expect(page.locator('html[lang="en"][dir="ltr"] #nav')).toContainText('Settings')
  await expect.poll(notice).toBe('گفتگو: 📷 Photo')

  await server.down()
  await page.reload()
  await expect(page.locator('#nav')).toContainText('Settings')
  await server.up()
  await choose('فارسی')
  await expect(page.locator('html[lang="fa"][dir="rtl"] #nav')).toContainText('تنظیمات')
  await expect.poll(notice).toBe('گفتگو: 📷 عکس')
  expect(await page.evaluate(() => caches.has('vesk-english'))).toBe(false)
})
