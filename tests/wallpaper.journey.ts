import { landscape } from '../server/world/drawn-files'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'

test('an own photo lies behind every chat, without a network too', async ({ browser, server }) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  const { page } = ann
  const behind = (): Promise<string> =>
    page.locator('#messages').evaluate(thread => getComputedStyle(thread).backgroundImage)
  await page.locator(`[data-chat="${chat}"]`).click()
  await page.locator('#chMore').click()
  // A menu takes no second tap of the one that opened it.
  await page.waitForTimeout(400)
  await page.getByText('پس‌زمینهٔ چت').click()
  await expect(page.locator('.wall')).toHaveCount(18)
  const picker = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'انتخاب عکس دلخواه' }).click()
  await (await picker).setFiles({ name: 'کوه.png', mimeType: 'image/png', buffer: landscape('dawn') })
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const photo = await behind()
  expect(photo).toMatch(/\/uploads\//)

  await server.down()
  await page.reload()
  await page.getByRole('button', { name: 'گفتگوها' }).click()
  await page.locator(`[data-chat="${chat}"]`).click()
  await expect.poll(behind).toBe(photo)
  expect(await page.evaluate(async path => (await fetch(path)).status, /\/uploads\/[\w.-]+/.exec(photo)![0])).toBe(200)
})
