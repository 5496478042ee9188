import { chromium, type Page } from '@playwright/test'
import { CHROMIUM } from '../tests/helpers/chromium'
import { OwnServer } from '../tests/helpers/server'
import { installApp } from '../tests/helpers/worker'

const ROUNDS = 15

const median = (numbers: number[]): number => numbers.toSorted((a, b) => a - b)[numbers.length >> 1]!

/** Milliseconds until something stands on the screen. */
async function timeToPaint(page: Page, path: string): Promise<number> {
  await page.goto(path)
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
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
    await page.evaluate(async () => {
      const shell = (await caches.keys()).find(name => name.startsWith('messenger-'))!
      await (
        await caches.open(shell)
      ).put('/empty', new Response('<!doctype html><title>-</title>.', { headers: { 'content-type': 'text/html' } }))
    })
    await server.down()
    const app: number[] = []
    const empty: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      app.push(await timeToPaint(page, '/'))
      empty.push(await timeToPaint(page, '/empty'))
    }
    return median(app) / median(empty)
  } finally {
    await browser.close()
    await server.end()
  }
}
