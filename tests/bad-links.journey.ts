import type { Browser } from '@playwright/test'
import { BadLink } from './helpers/bad-link'
import { button, connected, received, stillOpen, timer, two, type Someone } from './helpers/callers'
import { expect, test, WHOLE_BROWSER } from './helpers/journey'
import type { OwnServer } from './helpers/server'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'

test.use(WHOLE_BROWSER)

declare const vesk: { app: App; S: typeof S }
type Told = { to: number; data: { candidate?: { candidate: string }; sdp?: { type: string; sdp: string } } }

let link: BadLink
test.beforeEach(() => {
  link = new BadLink()
})
test.afterEach(() => link.close())

/** What somebody tells the others of their addresses goes through the bad network. */
async function behind(one: Someone): Promise<void> {
  link.set(one.id, {})
  await one.page.exposeFunction('rewritten', (data: Told['data']) => link.rewrite(one.id, data))
  await one.page.evaluate(() => {
    const socket = vesk.S.socket!
    const emit = socket.emit.bind(socket)
    let turn: Promise<unknown> = Promise.resolve()
    socket.emit = (event: string, ...rest: unknown[]) => {
      if (event !== 'call:signal') return emit(event, ...rest)
      const { to, data } = JSON.parse(JSON.stringify(rest[0])) as Told
      turn = turn.then(async () => {
        const told = await (window as unknown as { rewritten(data: unknown): Promise<unknown> }).rewritten(data)
        if (told) emit(event, { to, data: told })
      })
      return socket
    }
  })
}

/** Two in a call, over the bad network. */
async function talking(browser: Browser, server: OwnServer, how = '#chCall'): Promise<[Someone, Someone]> {
  const [sara, reza] = await two(browser, server)
  await Promise.all([behind(sara), behind(reza)])
  await sara.page.locator(how).click()
  await button(reza, 'پاسخ').click()
  await connected(sara, reza)
  return [sara, reza]
}

/** Sound comes in. */
async function hears(one: Someone, within: number): Promise<void> {
  const { packets } = await received(one)
  await expect
    .poll(async () => (await received(one)).packets, { timeout: within, intervals: [250] })
    .toBeGreaterThan(packets + 10)
}

// Beside other browsers it would measure how little processor they leave.
test('a link that falls to 100 kbit/s: the voice stays whole and near, the picture moves, and comes back @alone', async ({
  browser,
  server,
}) => {
  const [sara, reza] = await talking(browser, server, '#chVideo')
  await sara.page.waitForTimeout(5000)
  link.set(sara.id, { kbps: 100 })
  await sara.page.waitForTimeout(20_000)
  const before = [await received(reza), await received(reza, 'video')] as const
  await sara.page.waitForTimeout(20_000)
  const [voice, picture] = [await received(reza), await received(reza, 'video')]
  const invented = (voice.invented - before[0].invented) / (voice.samples - before[0].samples)
  const late = (voice.delay - before[0].delay) / (voice.emitted - before[0].emitted)
  expect(invented).toBeLessThan(0.03)
  expect(late).toBeLessThan(0.6)
  expect((picture.frames - before[1].frames) / 20).toBeGreaterThan(4)
  // Its full size is back soon after the link is.
  link.set(sara.id, { kbps: 0 })
  await expect
    .poll(() => reza.page.locator('#remoteMedia').evaluate(picture => (picture as HTMLVideoElement).videoWidth), {
      timeout: 40_000,
    })
    .toBe(640)
})

test('another network: sound is back within seconds, in the same call', async ({ browser, server }) => {
  const [sara, reza] = await talking(browser, server)
  await hears(reza, 5000)
  link.move(sara.id)
  await sara.page.waitForTimeout(500)
  await Promise.all([hears(sara, 8000), hears(reza, 8000)])
})

test('thirty seconds without any network: the same call goes on', async ({ browser, server }) => {
  const [sara, reza] = await talking(browser, server)
  link.set(sara.id, { cut: true })
  await sara.page.waitForTimeout(30_000)
  link.set(sara.id, { cut: false })
  await Promise.all([hears(sara, 3000), hears(reza, 3000)])
  await expect(timer(sara)).toHaveText(/^۰:[۳-۵][۰-۹]$/)
  await button(sara, 'پایان').click()
  await expect(reza.page.locator('#callUI')).toHaveCount(0)
  expect([await stillOpen(sara), await stillOpen(reza)]).toEqual([0, 0])
})

test('a link that stays dead ends the call, though both reach the server: no microphone comes alive again', async ({
  browser,
  server,
}) => {
  const [sara, reza] = await talking(browser, server)
  link.set(sara.id, { cut: true })
  for (const { page } of [sara, reza]) {
    await expect(page.locator('#callNote')).toHaveText('اتصال ضعیف است — در حال اتصالِ دوباره…')
    // Most of a minute passes.
    await page.evaluate(() => {
      const now = performance.now.bind(performance)
      performance.now = () => now() + 50_000
    })
  }
  for (const { page } of [sara, reza]) await expect(page.locator('#callUI')).toHaveCount(0)
  expect([await stillOpen(sara), await stillOpen(reza)]).toEqual([0, 0])
})
