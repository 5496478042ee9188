import type { Page } from '@playwright/test'
import { expect, test } from './helpers/journey'

interface Handles {
  S: { tab: string }
  sheet(content: unknown): void
  uiConfirm(text: string): Promise<boolean>
  showCtx(items: [string, () => void][]): void
}

/** What can lie over the screen, each with the way in which the app opens it. */
const LAYERS: Record<string, (vesk: Handles) => void> = {
  '.ui-confirm': vesk => {
    void vesk.uiConfirm('مطمئنی؟')
  },
  '.sheet-overlay': vesk => vesk.sheet({ text: '' }),
  '#ctxOverlay': vesk => vesk.showCtx([['کپی', () => undefined]]),
}
const names = Object.keys(LAYERS)

const open = async (page: Page, name: string): Promise<void> => {
  const vesk = await page.evaluateHandle<Handles>('vesk')
  await vesk.evaluate(LAYERS[name]!)
}
const openLayers = (page: Page): Promise<string[]> =>
  page.evaluate(all => all.filter(name => document.querySelector(name)), names)
/** The layer that people see in front. */
const front = (page: Page): Promise<string | undefined> =>
  page.evaluate(all => {
    const seen = document.elementFromPoint(innerWidth / 2, 60)
    return all.find(name => seen?.closest(name))
  }, names)

for (const [key, press] of Object.entries({
  Escape: (page: Page) => page.keyboard.press('Escape'),
  Back: (page: Page) => page.evaluate(() => history.back()),
})) {
  test(`${key} closes the layer in front and nothing else`, async ({ page }) => {
    await page.goto('/')
    await page.waitForFunction(() => (globalThis as { vesk?: Handles }).vesk?.S.tab)
    for (const first of names) {
      for (const second of names.filter(name => name !== first)) {
        await open(page, first)
        await open(page, second)
        const closing = await front(page)
        expect([first, second], `${second} over ${first}`).toContain(closing)
        await press(page)
        await expect
          .poll(() => openLayers(page), `${second} over ${first}`)
          .toEqual([first, second].filter(name => name !== closing))
        await press(page)
        await expect.poll(() => openLayers(page)).toEqual([])
      }
    }
    expect(await page.evaluate('vesk.S.tab')).toBe('home')
  })
}

test.describe('at a desk', () => {
  test.use({ viewport: { width: 1280, height: 800 } })

  test('a long sheet stands beside its page, which stays alive; a mouse’s menu leaves the screen clear', async ({
    page,
  }) => {
    await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
    await page.request.post('/api/login', { data: { username: 'sara', password: 'vesk-demo' } })
    await page.goto('/')
    await page.locator('#nav [data-tab="store"]').click()
    const plans = page.locator('.plan[data-plan]')
    const sheet = page.getByRole('dialog')
    const bought = sheet.locator('.bought .row-title')
    await plans.nth(0).click()
    await expect(bought).toBeVisible()
    const first = await bought.textContent()
    await plans.nth(1).click()
    await expect(bought).not.toHaveText(first!)
    await page.keyboard.press('Escape')
    await expect(sheet).toHaveCount(0)
    await expect(plans.nth(1)).toBeFocused()
    await plans.nth(1).click()
    await expect(sheet).toBeVisible()
    await page.locator('#nav [data-tab="chat"]').click()
    await expect(sheet).toHaveCount(0)

    await page.locator('[data-chat]').first().click({ button: 'right' })
    await expect(page.getByRole('menu')).toBeVisible()
    expect(
      await page
        .locator('#ctxOverlay')
        .evaluate(layer => [getComputedStyle(layer).backdropFilter, getComputedStyle(layer).backgroundColor]),
    ).toEqual(['none', 'rgba(0, 0, 0, 0)'])
  })
})
