/*
 * Compares the app's first paint with that of a nearly empty page while the server is down. The
 * app is installed while the server still answers; after that each round puts one text and then
 * the other into the cached `/` and opens it. The result is the ratio of the two medians.
 */
import { chromium, type Page } from '@playwright/test'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { filesNamedBy } from '../src/worker/named-files'
import { CHROMIUM } from '../tests/helpers/chromium'
import { OwnServer } from '../tests/helpers/server'
import { installApp } from '../tests/helpers/worker'

const ROUNDS = 15

/**
 * `toSorted` leaves the caller's array in its order. With 15 rounds the middle is index 7; an even
 * count would give the upper of the two middle values.
 */
const median = (numbers: number[]): number => numbers.toSorted((a, b) => a - b)[numbers.length >> 1]!

/** Milliseconds until something stands on the screen. */
async function timeToPaint(page: Page): Promise<number> {
  await page.goto('/')
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
        // `buffered` also delivers a paint that came before the observer did. A batch without a
        // contentful paint is passed over, and the observer goes on waiting.
        new PerformanceObserver((list, observer) => {
          const [paint] = list.getEntriesByName('first-contentful-paint')
          if (!paint) return
          observer.disconnect()
          resolve(paint.startTime)
        }).observe({ type: 'paint', buffered: true })
      }),
  )
}

/** The app's start without a server, against an empty page that the same worker hands out. */
export async function offlineStart(out: string): Promise<number> {
  const server = await OwnServer.start(out)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    const page = await browser.newPage({ baseURL: server.address, viewport: { width: 390, height: 844 } })
    await installApp(page)
    // The worker opens nothing but the app, so for a moment an empty page lies in its place.
    const lay = (held: string): Promise<void> =>
      page.evaluate(async text => {
        const shell = await caches.open((await caches.keys()).find(name => name.startsWith('messenger-'))!)
        await shell.put('/', new Response(text, { headers: { 'content-type': 'text/html' } }))
      }, held)
    const own = readFileSync(join(out, 'index.html'), 'utf8')
    // The lone dot is there to be painted: without any content there would be no first contentful
    // paint, and `timeToPaint` would never resolve.
    const bare = `<!doctype html><title>-</title>.<link rel="none" href="${filesNamedBy(own)[0]!}">`
    await server.down()
    const app: number[] = []
    const empty: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await lay(own)
      app.push(await timeToPaint(page))
      await lay(bare)
      empty.push(await timeToPaint(page))
    }
    return median(app) / median(empty)
  } finally {
    await browser.close()
    await server.end()
  }
}
