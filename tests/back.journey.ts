import { expect, test } from './helpers/journey'

test('Back walks through the screens and leaves the app only when asked twice', async ({ page }) => {
  const back = (): Promise<void> => page.evaluate(() => { history.back() })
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
