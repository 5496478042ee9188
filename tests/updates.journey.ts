import type { Page } from '@playwright/test'
import { cpSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'
import { OwnServer } from './helpers/server'
import build from '../package.json' with { type: 'json' }
import type { App } from '../src/core/app'

declare const vesk: { app: App }

/** Newer than any that has been built. */
const NEWER = '999.0.0'

/** Puts a newer release in the built page's place: other names, other contents. */
function release(out: string): void {
  const assets = join(out, 'assets')
  const names = readdirSync(assets).filter(name => !/\.(br|gz)$/.test(name))
  const renamed = new RegExp(names.map(name => name.replaceAll('.', '\\.')).join('|'), 'g')
  const newer = (name: string): string => name.replace(/\.\w+$/, '-newer$&')
  for (const name of readdirSync(out, { recursive: true, encoding: 'utf8' })) {
    if (/\.(br|gz)$/.test(name)) rmSync(join(out, name))
    else if (/\.(js|css|html)$/.test(name)) {
      const text = readFileSync(join(out, name), 'utf8')
      writeFileSync(
        join(out, name),
        text
          .replace(renamed, newer)
          .replaceAll(`\`${build.version}\``, `\`${NEWER}\``)
          .replace(/messenger-[0-9a-f]{8}/g, 'messenger-newer'),
      )
    }
  }
  for (const name of names) renameSync(join(assets, name), join(assets, newer(name)))
}

async function hearOfRelease(page: Page, out: string): Promise<void> {
  release(out)
  await page.request.post('/_control/settings', { data: { client_build: NEWER, changelog: 'تماسِ روان‌تر' } })
  await page.evaluate(() => dispatchEvent(new Event('online')))
  const news = page.waitForResponse('**/api/config')
  await page.clock.runFor(5000)
  await news
}

test('a newer build opens though the older one’s worker is still busy with a file', async ({ browser }) => {
  const out = test.info().outputPath('build')
  cpSync(process.env.OUT!, out, { recursive: true })
  const server = await OwnServer.start(out)
  try {
    const { page } = await reader(browser, server)
    await page.clock.install()
    await page.request.post('/_control/mishaps', { data: { path: '/sounds/slow', kind: 'delay', ms: 90_000 } })
    await page.evaluate(() => void fetch('/sounds/slow.mp3'))
    await hearOfRelease(page, out)
    await page.clock.runFor(60_000)
    await page.getByRole('button', { name: 'بروزرسانی و ادامه' }).click()
    await expect(page.locator('script[type=module][src$="-newer.js"]')).toHaveCount(1)
  } finally {
    await server.end()
  }
})

test('a release whose messenger doesn’t come leaves the older one to open the app, with its chats, until it does', async ({
  browser,
}) => {
  const out = test.info().outputPath('build')
  cpSync(process.env.OUT!, out, { recursive: true })
  const server = await OwnServer.start(out)
  try {
    const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
    const { page } = ann
    const chat = await chatOf(ann, ben)
    const newer = page.locator('script[type=module][src$="-newer.js"]')
    const opensOffline = async (): Promise<void> => {
      await server.down()
      await page.reload()
      await page.locator('#nav [data-tab=chat]').click()
      await page.locator(`[data-chat="${chat}"]`).click()
      await expect(page.locator('#msgInput')).toBeVisible()
      await server.up()
    }
    const update = (): Promise<unknown> =>
      page.evaluate(async () => {
        const taken = new Promise(resolve => {
          navigator.serviceWorker.addEventListener('controllerchange', resolve, { once: true })
        })
        await (await navigator.serviceWorker.ready).update()
        await taken
      })
    release(out)
    await page.request.post('/_control/mishaps', { data: { path: '/assets/messenger-', kind: 'refuse' } })
    await update()
    await opensOffline()
    await expect(newer).toHaveCount(0)
    // The server has started anew, and its mishap is over: the next start goes on from there.
    await page.reload()
    await expect(async () => {
      await page.reload()
      await expect(newer).toHaveCount(1, { timeout: 2000 })
    }).toPass()
    await opensOffline()
    await expect(newer).toHaveCount(1)
  } finally {
    await server.end()
  }
})

test('a newer build waits until its reader has finished writing, comes whole, and then opens without a network', async ({
  browser,
}) => {
  const out = test.info().outputPath('build')
  cpSync(process.env.OUT!, out, { recursive: true })
  const server = await OwnServer.start(out)
  try {
    const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
    const { page } = ann
    const prompt = page.getByRole('dialog', { name: 'نسخهٔ جدید آماده‌ست!' })
    await page.evaluate(id => vesk.app.openChat(id), await chatOf(ann, ben))
    await page.clock.install()
    await page.locator('#msgInput').fill('نیمه‌کاره')
    await hearOfRelease(page, out)
    await page.clock.runFor(60_000)
    await expect(prompt).toHaveCount(0)

    await page.locator('#msgInput').fill('')
    await page.clock.runFor(10_000)
    await expect(prompt, 'the next words may follow').toHaveCount(0)
    await page.clock.runFor(20_000)
    await expect(prompt).toContainText('تماسِ روان‌تر')
    await page.keyboard.press('Escape')
    await expect(prompt).toBeVisible()

    // The link breaks just now: the running build stays, and can be used.
    await server.down()
    const update = prompt.getByRole('button', { name: 'بروزرسانی و ادامه' })
    await update.click()
    await expect(prompt.getByRole('alert')).toContainText('کامل نرسید')
    await expect(prompt.getByRole('button', { name: 'فعلاً با همین نسخه' })).toBeVisible()
    await server.up()
    const version = page.locator('script[type=module][src$="-newer.js"]')
    // On a busy machine it may not come whole in time: then its reader presses again, and it goes on from there.
    await expect(async () => {
      await update.click({ timeout: 1000 }).catch(() => {
        /* it is at it, or has gone */
      })
      await expect(version).toHaveCount(1, { timeout: 5000 })
    }).toPass()
    await server.down()
    await page.reload()
    await expect(version).toHaveCount(1)
    await expect(page.locator('#mainView')).not.toBeEmpty()
    await expect(prompt).toHaveCount(0)
  } finally {
    await server.end()
  }
})
