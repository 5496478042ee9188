import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'

test('Back walks through the screens and leaves the app only when asked twice', async ({ page }) => {
  const back = (): Promise<void> =>
    page.evaluate(() => {
      history.back()
    })
  const active = page.locator('#nav .active')
  await page.goto('about:blank')
  await page.goto('/')
  await page.locator('#nav [data-tab=wallet]').click()
  await page.locator('#nav [data-tab=chat]').click()

  // A link that changes the address's hash is no Back.
  await page.evaluate('vesk.sheet({ text: "" }), location.hash = "#elsewhere"')
  await page.waitForTimeout(100)
  await expect(page.locator('.sheet-overlay')).toHaveCount(1)
  await back()
  await expect(page.locator('.sheet-overlay')).toHaveCount(0)
  await expect(active).toHaveText('گفتگوها')

  await back()
  await expect(active).toHaveText('کیف‌پول')
  await page.reload()
  await back()
  await expect(page.locator('.toast')).toHaveText('برای خروج، یک‌بار دیگر بازگشت را بزنید')
  expect(page.url()).not.toBe('about:blank')
  await back()
  await expect(page).toHaveURL('about:blank')
})

test("Back closes what a link has opened, and doesn't follow the link again", async ({ page }) => {
  await signUp(page.context())
  let asked = 0
  page.on('request', request => {
    if (request.url().endsWith('/api/chats/username/kooh')) asked++
  })
  await page.goto('/#@kooh')
  await expect(page.locator('.join-card')).toBeVisible()
  await page.evaluate(() => {
    history.back()
  })
  await expect(page.locator('.join-card')).toHaveCount(0)
  await page.waitForTimeout(300)
  expect(asked).toBe(1)
})
