import { readFile } from 'node:fs/promises'
import type { Locator, Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'

declare const vesk: { app: App; S: typeof S }

const PHONE = { hasTouch: true, isMobile: true, viewport: { width: 360, height: 740 } }

/** Sends a drawn photo, or with `words` something that only calls itself one. */
const sendPhoto = (page: Page, name: string, { words = '', once = 0 } = {}): Promise<void> =>
  page.evaluate(
    async ([file, text, view_ttl]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 900, height: 1200 })
      const pen = canvas.getContext('2d')!
      pen.fillStyle = 'teal'
      pen.fillRect(0, 0, 900, 600)
      const photo = await new Promise<Blob | null>(resolve => {
        canvas.toBlob(resolve, 'image/jpeg')
      })
      await vesk.app.sendFile(new File([text || photo!], file, { type: 'image/jpeg' }), {
        ...(view_ttl && { view_ttl }),
      })
    },
    [name, words, once] as const,
  )

type Point = [x: number, y: number]

/** Fingers on a phone, each on its way, as the browser itself makes their events. */
async function touch(page: Page, ...fingers: Point[][]): Promise<void> {
  const hand = await page.context().newCDPSession(page)
  const at = (step: number): { x: number; y: number; id: number }[] =>
    fingers.map((way, id) => ({ x: way[step]![0], y: way[step]![1], id }))
  await hand.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) })
  for (let step = 1; step < fingers[0]!.length; step++)
    await hand.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(step) })
  await hand.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await hand.detach()
}
const way = ([x, y]: Point, right: number, down: number): Point[] =>
  [0, 0.25, 0.5, 0.75, 1].map(part => [x + right * part, y + down * part])

const scaleOf = (picture: Locator): Promise<number> =>
  picture.evaluate(node => new DOMMatrix(getComputedStyle(node).transform).a)

test('an album under a thumb: a broken photo says so, the others are leafed through, looked at closer and flicked away', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server, PHONE)]
  const chat = await chatOf(ann, ben)
  await ann.page.locator(`[data-chat="${chat}"]`).click()
  await sendPhoto(ann.page, 'a.jpg')
  await sendPhoto(ann.page, 'b.jpg', { words: 'no photo at all' })
  await sendPhoto(ann.page, 'c.jpg')
  await ben.page.locator(`[data-chat="${chat}"]`).tap()
  await expect(ben.page.locator('.media.hy-done')).toHaveCount(2)
  await expect(ben.page.locator('.media').nth(1)).toContainText('باز نشد')

  await ben.page.locator('.media-open').first().tap()
  const picture = ben.page.locator('#lightbox img')
  const count = ben.page.locator('.viewer-count')
  await expect(count).toHaveText('۱ / ۳')
  const middle: Point = [180, 380]
  await touch(ben.page, way(middle, 120, 4))
  await expect(count).toHaveText('۱ / ۳')
  await touch(ben.page, way(middle, -120, 4))
  await expect(count).toHaveText('۲ / ۳')
  await expect(ben.page.locator('#lightbox')).toContainText('باز نشد — دوباره امتحان کن')
  await touch(ben.page, way(middle, -120, 4))
  await expect(count).toHaveText('۳ / ۳')
  await expect(picture).toBeVisible()

  await touch(ben.page, way([160, 380], -60, 0), way([200, 380], 60, 0))
  await expect.poll(() => scaleOf(picture)).toBeCloseTo(4, 1)
  await touch(ben.page, way(middle, 0, 200))
  await expect(count).toHaveText('۳ / ۳')
  await touch(ben.page, way([40, 380], 110, 0), way([320, 380], -110, 0))
  await expect.poll(() => scaleOf(picture)).toBe(1)

  await touch(ben.page, way(middle, 0, 40))
  await expect(picture).toBeVisible()
  await touch(ben.page, way(middle, 0, 160))
  await expect(ben.page.locator('#lightbox')).toHaveCount(0)
  await expect(ben.page.locator('#messages')).toBeVisible()
})

test('with the keyboard: arrows leaf, Escape closes one layer and gives the place back', async ({
  browser,
  server,
}) => {
  const ann = await reader(browser, server)
  const chat = await chatOf(ann, await reader(browser, server))
  await ann.page.locator(`[data-chat="${chat}"]`).click()
  await sendPhoto(ann.page, 'a.jpg')
  await sendPhoto(ann.page, 'b.jpg')
  const second = ann.page.locator('.media-open').nth(1)
  await second.focus()
  await ann.page.keyboard.press('Enter')
  await ann.page.keyboard.press('ArrowLeft')
  await expect(ann.page.locator('.viewer-count')).toHaveText('۱ / ۲')
  await ann.page.keyboard.press('ArrowLeft')
  await ann.page.keyboard.press('ArrowRight')
  await expect(ann.page.locator('.viewer-count')).toHaveText('۲ / ۲')
  const saved = ann.page.waitForEvent('download')
  await ann.page.getByRole('button', { name: 'ذخیره' }).click()
  expect((await saved).suggestedFilename()).toBe('photo.jpg')
  await ann.page.keyboard.press('Escape')
  await expect(ann.page.locator('#lightbox')).toHaveCount(0)
  await expect(second).toBeFocused()
})

test('a photo to be looked at once opens once, however often it is tapped, and is gone on both sides', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server, PHONE)]
  const chat = await chatOf(ann, ben)
  await ann.page.locator(`[data-chat="${chat}"]`).click()
  await sendPhoto(ann.page, 'a.jpg', { words: 'unreadable', once: -1 })
  await sendPhoto(ann.page, 'b.jpg', { once: -1 })
  await ben.page.locator(`[data-chat="${chat}"]`).tap()
  const opened: string[] = []
  ben.page.on('request', request => {
    if (/\/(open|burn)$/.test(request.url())) opened.push(request.url().split('/').at(-1)!)
  })

  const [broken, sound] = [ben.page.locator('[data-onetime]').first(), ben.page.locator('[data-onetime]').nth(1)]
  await broken.tap()
  await expect(ben.page.locator('.toast')).toHaveText('باز نشد — دوباره امتحان کن')
  expect(opened).toEqual([])

  await sound.dblclick()
  await expect(ben.page.locator('.one-time img')).toBeVisible()
  await expect(ann.page.locator('.msg').last()).toContainText('دیده شد')
  await ben.page.getByRole('button', { name: 'بستن' }).tap()
  await expect(ben.page.locator('.one-time')).toHaveCount(0)
  for (const { page } of [ann, ben]) await expect(page.locator('[data-onetime]')).toHaveCount(1)
  expect(opened).toEqual(['open', 'burn'])
})

test('a document comes whole, under its own name', async ({ browser, server }) => {
  const ann = await reader(browser, server)
  const chat = await chatOf(ann, await reader(browser, server))
  await ann.page.locator(`[data-chat="${chat}"]`).click()
  await ann.page.evaluate(() =>
    vesk.app.sendFile(new File([new Uint8Array(3_000_000).fill(7)], 'گزارش.pdf', { type: 'application/pdf' })),
  )
  const saved = ann.page.waitForEvent('download')
  await ann.page.locator('[data-file]').click()
  const file = await saved
  expect(file.suggestedFilename()).toBe('گزارش.pdf')
  expect((await readFile(await file.path())).equals(Buffer.alloc(3_000_000, 7))).toBe(true)
  await expect(ann.page.locator('[data-file]')).toContainText('PDF')
})

test('a picture of 35 bytes that would take a phone’s memory is never drawn, whichever way it comes', async ({
  browser,
  server,
}) => {
  const { page } = await reader(browser, server)
  const slowest = await page.evaluate(async () => {
    const side = [128, 62, 128, 62]
    const bytes = [
      71,
      73,
      70,
      56,
      57,
      97,
      ...side,
      128,
      0,
      0,
      0,
      0,
      0,
      255,
      255,
      255,
      44,
      0,
      0,
      0,
      0,
      ...side,
      0,
      2,
      2,
      68,
      1,
      0,
      59,
    ]
    const blob = new Blob([new Uint8Array(bytes)], { type: 'image/gif' })
    const small = document.createElement('canvas')
    const addresses = [URL.createObjectURL(blob), `data:image/gif;base64,${btoa(String.fromCharCode(...bytes))}`]
    for (const src of addresses) {
      const unseen = Object.assign(new Image(), { src })
      if (
        await unseen.decode().then(
          () => true,
          () => false,
        )
      )
        throw new Error('decoded')
    }
    let failed = 0
    for (const src of [...addresses, small.toDataURL(), '/icons/icon-192.png']) {
      const picture = Object.assign(new Image(), { src, className: 'tried', width: 99, height: 99 })
      picture.addEventListener('error', () => failed++)
      document.body.prepend(picture)
    }
    let slowest = 0
    for (let last = performance.now(), end = last + 3000; last < end;) {
      await new Promise(requestAnimationFrame)
      slowest = Math.max(slowest, performance.now() - last)
      last = performance.now()
    }
    return failed === 3 ? slowest : `${failed} failed`
  })
  expect(slowest).toBeLessThan(2000)
  await expect(page.locator('.tried').first()).toBeVisible()
})
