import { existsSync } from 'node:fs'
import { chromium, type Page } from '@playwright/test'
import { expect, test } from './helpers/journey'
import { OLD_BROWSERS, oldBrowser } from './helpers/old-browsers'
import { PASSWORD, reader, signUp } from './helpers/people'

/** Old pages can't run the locators, so a finger is led by hand: to where the thing is seen, once it lies still and in front. */
async function tap(page: Page, selector: string, words = ''): Promise<void> {
  // What comes quicker than people tap counts as the second half of a double tap.
  await page.waitForTimeout(360)
  const place = await page.evaluate(
    async ([wanted, text]) => {
      const centre = (): [number, number] | undefined => {
        const found = Array.from(document.querySelectorAll(wanted!)).find(one => one.textContent.includes(text!))
        if (!found) return undefined
        const { left, top, width, height } = found.getBoundingClientRect()
        const at: [number, number] = [left + width / 2, top + height / 2]
        return found.contains(document.elementFromPoint(...at)) ? at : undefined
      }
      for (let tries = 0; tries < 150; tries++) {
        const before = centre()
        await new Promise(resolve => {
          setTimeout(resolve, 100)
        })
        if (before && String(centre()) === String(before)) return before
      }
      return undefined
    },
    [selector, words] as const,
  )
  if (!place) throw new Error(`Nothing to tap: ${selector} ${words}`)
  await page.touchscreen.tap(...place)
}

const seen = (page: Page, words: string): Promise<unknown> =>
  page
    .waitForFunction(text => document.body.innerText.includes(text), words)
    .catch(() => {
      throw new Error(`Nowhere: ${words}`)
    })

async function write(page: Page, field: string, words: string): Promise<void> {
  await tap(page, field)
  await page.keyboard.insertText(words)
}

for (const version of Object.keys(OLD_BROWSERS)) {
  test(`on Chromium ${version}: signing in, sealed words both ways, a photo sent and looked at, a purchase`, async ({
    browser,
    server,
  }) => {
    const program = oldBrowser(version)
    test.skip(!process.env.CI && !existsSync(program), 'Only CI needs it: node scripts/run.mjs scripts/old-browsers.ts')
    // These old builds often don't start beside a busy graphics process.
    const old = await chromium.launch({ executablePath: program, args: ['--disable-gpu'] })
    try {
      const page = await old.newPage({
        baseURL: server.address,
        viewport: { width: 360, height: 740 },
        hasTouch: true,
        isMobile: true,
        locale: 'fa-IR',
      })
      const faults: string[] = []
      page.on('pageerror', fault => faults.push(String(fault)))
      await page.addInitScript(() => {
        localStorage.setItem('contacts_synced', '1')
        // Without a window these browsers refuse whatever is allowed.
        Object.defineProperty(Notification, 'permission', { get: () => 'granted' })
      })
      const { username } = await signUp(await browser.newContext({ baseURL: server.address }), 100_000)
      await page.goto('/')
      await tap(page, '#nav [data-tab=settings]')
      await tap(page, 'button', 'ثبت‌نام / ورود')
      await tap(page, '[role=tab]', 'ورود')
      await write(page, '[name=username]', username)
      await write(page, '[name=password]', PASSWORD)
      await page.keyboard.press('Enter')
      await seen(page, `@${username}`)
      await tap(page, '#nav [data-tab=home]')
      await page.waitForFunction(() => document.querySelector('.globe')!.getBoundingClientRect().height > 100)

      const ben = await reader(browser, server)
      const { me } = (await (await page.request.get('/api/config')).json()) as { me: { id: number } }
      const answer = await ben.page.request.post('/api/chats/private', { data: { user_id: me.id } })
      const { chat } = (await answer.json()) as { chat: { id: number } }
      await ben.page.evaluate('vesk.app.refreshChats()')
      await ben.page.locator(`[data-chat="${chat.id}"]`).click()
      await ben.page.locator('#msgInput').fill('به تو رسید؟')
      await ben.page.locator('#sendBtn').click()
      await tap(page, '#nav [data-tab=chat]')
      await tap(page, `[data-chat="${chat.id}"]`, 'به تو رسید؟')
      await write(page, '#msgInput', 'بله، به گوشیِ قدیمی')
      await tap(page, '#sendBtn')
      await expect(ben.page.locator('.msg').last()).toContainText('بله، به گوشیِ قدیمی')

      await tap(page, '#attachBtn')
      const picker = page.waitForEvent('filechooser')
      await tap(page, 'button', 'گالری')
      await (await picker).setFiles({ name: 'صفحه.png', mimeType: 'image/png', buffer: await page.screenshot() })
      // As an iPhone's keyboard leaves it.
      await page.evaluate(() => {
        document.getElementById('mcOv')!.style.height = '360px'
      })
      await tap(page, '#mcOv textarea')
      await tap(page, '#mcOv [aria-label="ارسال"]')
      await expect(ben.page.getByAltText('عکس')).toBeVisible()

      await tap(page, '.media-open')
      await tap(page, '#lightbox [aria-label="بستن"]')
      // It lies where the other button was.
      await tap(page, '#chBack')
      await tap(page, '#nav [data-tab=store]')
      await tap(page, '.plan', '۲۰ گیگ')
      await tap(page, 'button', 'پرداخت و ساخت کانفیگ')
      await seen(page, 'سرویست فعال شد!')
      expect(faults).toEqual([])
    } finally {
      await old.close()
    }
  })
}
