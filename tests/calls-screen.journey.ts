import type { App } from '../src/core/app'
import type { Locator } from '@playwright/test'
import { button, connected, flows, stillOpen, two, type Someone } from './helpers/callers'
import { expect, test, WHOLE_BROWSER } from './helpers/journey'
import type { S } from '../src/core/state'

test.use(WHOLE_BROWSER)

declare const vesk: { app: App; S: typeof S }

const centre = async (place: Locator): Promise<{ x: number; y: number }> => {
  const { x, y, width, height } = (await place.boundingBox())!
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
}

async function drag({ page }: Someone, place: Locator, dx: number, dy: number): Promise<void> {
  const { x, y } = await centre(place)
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + dx, y + dy, { steps: 4 })
  await page.mouse.up()
}

test('the second tap of a double tap never falls on what the first one has opened', async ({ browser, server }) => {
  const [sara, reza] = await two(browser, server)
  await sara.page.locator('#chCall').click()
  // Where "answer" was, "end" is now.
  await button(reza, 'پاسخ').dblclick()
  await connected(sara, reza)
  // The arrow and the bar lie at the same place.
  await sara.page.locator('#cMin').dblclick()
  await sara.page.waitForTimeout(500)
  await expect(sara.page.locator('#callUI')).toBeHidden()
  await sara.page.locator('#callBar').dblclick({ position: { x: 360, y: 20 } })
  await expect(sara.page.locator('#callUI')).toBeVisible()
  await sara.page.waitForTimeout(500)
  await expect(sara.page.locator('#callBar')).toHaveCount(0)
})

test("one's own picture is dragged about and changes places with the other; what plays is never built anew", async ({
  browser,
  server,
}) => {
  const [sara, reza] = await two(browser, server)
  await sara.page.locator('#chVideo').click()
  await button(reza, 'پاسخ').click()
  await connected(sara, reza)
  await expect(sara.page.locator('#callUI.rv')).toBeVisible()
  const own = sara.page.locator('#localMedia')
  const theirs = sara.page.locator('#remoteMedia')
  const playing = await theirs.elementHandle()
  await drag(sara, own, -150, -200)
  const there = await centre(own)
  // A new drawing of the whole screen.
  await sara.page.locator('#cMin').click()
  await sara.page.locator('#callPip').click({ position: { x: 20, y: 40 } })
  await button(reza, 'دوربین').click()
  await expect(sara.page.locator('#callPeerSt')).toHaveText('دوربینِ مهمان خاموش است')
  await expect(sara.page.locator('.call-photo')).toBeVisible()
  await button(reza, 'دوربین').click()
  await expect(sara.page.locator('.call-photo')).toBeHidden()
  expect(await centre(own)).toEqual(there)
  await own.click()
  expect((await own.boundingBox())!.width).toBe(390)
  expect((await theirs.boundingBox())!.width).toBeLessThan(150)
  await theirs.click()
  expect((await theirs.boundingBox())!.width).toBe(390)
  expect(await playing!.evaluate(element => element.isConnected && !(element as HTMLVideoElement).paused)).toBe(true)

  // There is only one camera: it comes back, and is never open twice.
  await button(sara, 'چرخش').dblclick()
  await expect(sara.page.locator('#callNote')).toHaveText('تغییر دوربین ممکن نشد')
  expect(await stillOpen(sara)).toBe(2)
  await flows(reza, 'video')
})

test("a ring may wait in the bar; in the phone's small window only the picture shows", async ({ browser, server }) => {
  const [sara, reza] = await two(browser, server)
  await sara.page.locator('#chVideo').click()
  await expect(button(reza, 'پاسخ')).toBeVisible()
  await reza.page.keyboard.press('Escape')
  await expect(reza.page.locator('#callBar')).toContainText('تماس ورودی از مهمان')
  await expect(reza.page.locator('#pipTimer')).toHaveText('برای پاسخ بزنید')
  await reza.page.locator('#cbarBack').click()
  await button(reza, 'پاسخ').click()
  await connected(sara, reza)
  await sara.page.locator('#cMin').click()
  await expect(sara.page.locator('#callPip')).toBeVisible()
  const phone = (open: boolean): Promise<unknown> =>
    sara.page.evaluate(open => dispatchEvent(new CustomEvent('vesk:pip', { detail: open })), open)
  await phone(true)
  await expect(sara.page.locator('#remoteMedia')).toBeVisible()
  for (const hidden of ['.call-controls', '.call-who', '#localMedia', '#callPip'])
    await expect(sara.page.locator(hidden)).toBeHidden()
  await phone(false)
  await expect(sara.page.locator('#callPip')).toBeVisible()
  await reza.page.locator('#cEnd').click()
  await expect(sara.page.locator('.toast')).toContainText('تماس پایان یافت')
})

test('a lock that falls in the middle of a call leaves its buttons and the words typed there alone', async ({
  browser,
  server,
}) => {
  const [sara, reza] = await two(browser, server)
  await reza.page.evaluate(() => {
    localStorage.setItem('lock:' + vesk.S.me!.id, JSON.stringify({ salt: 'AAAA', hash: 'AAAA', digits: 4 }))
  })
  await sara.page.locator('#chCall').click()
  await reza.page.locator('#cQuick').click()
  await reza.page.locator('.call-reply input').fill('ده دقیقهٔ دیگر')
  await reza.page.evaluate(() => {
    const { now } = Date
    const hide = (hidden: boolean): void => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
    hide(true)
    Date.now = () => now() + 31_000
    hide(false)
    Date.now = now
  })
  await expect(reza.page.locator('#lockScreen')).toBeAttached()
  // A phone would raise its keyboard over the buttons.
  await expect(reza.page.locator('#lockIn')).not.toBeFocused()
  await reza.page.evaluate(() => history.back())
  await expect(reza.page.locator('#callBar')).toBeVisible()
  await expect(reza.page.locator('.call-reply input')).toHaveValue('ده دقیقهٔ دیگر')
  await reza.page.locator('#cbarBack').click()
  await button(reza, 'پاسخ').click()
  await connected(sara, reza)
})

test('the bar of a call stays within reach over a story and a profile', async ({ browser, server }) => {
  const [sara, reza] = await two(browser, server)
  const { page } = reza
  await page.locator('[data-story-of]').first().click()
  await sara.page.locator('#chCall').click()
  await button(reza, 'پاسخ').click()
  await connected(sara, reza)
  await page.goBack()
  await page.locator('#cbarBack').click({ timeout: 5000 })
  await page.goBack()
  await page.locator('.sv-page [data-do="close"]').click({ timeout: 5000 })
  await page.evaluate(id => vesk.app.openUserProfile(id), sara.id)
  await expect(page.locator('.profile-screen')).toBeVisible()
  await page.locator('#callBar #pipEnd').click({ timeout: 5000 })
  await expect(sara.page.locator('#callUI')).toHaveCount(0)
})

async function write({ page }: Someone, words: string): Promise<void> {
  await page.getByRole('textbox', { name: 'پیام', exact: true }).fill(words)
  await page.getByRole('button', { name: 'ارسال' }).click()
}

test('closed for maintenance: a call keeps its buttons, what comes in behind the notice isn’t read, and the notice goes by itself', async ({
  browser,
  server,
}) => {
  const [sara, reza] = await two(browser, server)
  const { page } = sara
  const closed = (maintenance: boolean): Promise<unknown> =>
    page.request.post('/_control/settings', { data: { maintenance } })
  await page.locator('#chCall').click()
  await button(reza, 'پاسخ').click()
  await connected(sara, reza)
  await page.locator('#cMin').click()
  await reza.page.locator('#cMin').click()
  await write(sara, 'سلام')
  await reza.page.locator('[data-chat]').filter({ hasText: 'سلام' }).click()

  await closed(true)
  const notice = page.locator('#maintScreen')
  await page.evaluate(() => vesk.app.refreshChats())
  await expect(notice).toBeVisible()
  await page.locator('#cbarBack').click()
  await button(sara, 'پایان').click({ trial: true })
  await page.locator('#cMin').click()
  await closed(false)
  // Messages come in before the notice is known to be over.
  await page.route('**/api/config', route => route.abort())
  await write(reza, 'می‌بینی؟')
  await expect(page.locator('.msg .text')).toContainText(['سلام', 'می‌بینی؟'])
  await page.waitForTimeout(2000)
  await expect(notice).toBeVisible()
  await expect(reza.page.locator('.msg .tick.read')).toHaveCount(0)
  await page.unroute('**/api/config')
  await expect(notice).toHaveCount(0)
  await expect(reza.page.locator('.msg').last().locator('.tick.read')).not.toHaveCount(0)
  await flows(sara)
})
