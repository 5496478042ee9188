import { createServer, request as forward } from 'node:http'
import type { App } from '../src/core/app'
import type { AddressInfo } from 'node:net'
import type { S } from '../src/core/state'
import { expect, WHOLE_BROWSER, test } from './helpers/journey'
import { chatOf, PASSWORD, reader, setCode, signIn, signOut, signUp } from './helpers/people'
import { installApp, lastPush, notices, push } from './helpers/worker'

declare const vesk: { app: App; S: typeof S }

test.use(WHOLE_BROWSER)

test('a shared bunch of 25 files leaves 20 for the page and counts the rest', async ({ page }) => {
  const worker = await installApp(page)
  const landed = await page.evaluate(async () => {
    const form = new FormData()
    for (let n = 0; n < 25; n++) form.append('files', new File([`photo ${n}`], `${n}.jpg`, { type: 'image/jpeg' }))
    return (await fetch('/share-target', { method: 'POST', body: form })).url
  })
  expect(new URL(landed).search).toBe('?share=1')
  const parked = await worker.evaluate(async () => {
    const cache = await caches.open('vesk-share')
    return {
      meta: (await (await cache.match('/__share/meta'))?.json()) as unknown,
      entries: (await cache.keys()).length,
    }
  })
  expect(parked).toEqual({ meta: { n: 20, text: '', subject: '', skipped: 5 }, entries: 21 })
})

test('a push shows its notification while the server is silent, and a tap opens its chat @plain', async ({
  page,
  server,
}) => {
  const worker = await installApp(page)
  await server.silent()
  const shown = (): Promise<string[]> =>
    page.evaluate(async () =>
      (await (await navigator.serviceWorker.ready).getNotifications()).map(
        ({ title, body, tag }) => `${title}: ${body} (${tag})`,
      ),
    )
  // A push service brings again what got lost on its way.
  await expect(async () => {
    await push(page, { title: 'سارا', body: 'سلام', chat_id: 12 })
    await expect.poll(shown, { timeout: 3000 }).toEqual(['سارا: سلام (chat-12)'])
  }).toPass({ timeout: 10_000 })

  // Only a real tap may open a window, and no tool can make one: what the worker asks for is what counts.
  await page.goto('about:blank')
  const opened = await worker.evaluate(async () => {
    const self = globalThis as unknown as {
      clients: { openWindow(address: string): Promise<null> }
      registration: ServiceWorkerRegistration
    }
    const [notification] = await self.registration.getNotifications()
    return new Promise<string>(resolve => {
      self.clients.openWindow = address => {
        resolve(address)
        return Promise.resolve(null)
      }
      const Tap = (globalThis as unknown as { NotificationEvent: new (type: string, init: object) => Event })
        .NotificationEvent
      dispatchEvent(new Tap('notificationclick', { notification }))
    })
  })
  expect(opened).toBe('/?chat=12')
})

test('page and server tell of a message in one notice, which leaves the screen with the message', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ben, ann)
  await ann.page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await ben.page.locator(`[data-chat="${chat}"]`).click()
  await ben.page.locator('#msgInput').fill('رمزِ کارتم ۱۲۳۴ است')
  await ben.page.keyboard.press('Enter')
  const shown = (): Promise<string[]> =>
    ann.page.evaluate(async () =>
      (await (await navigator.serviceWorker.ready).getNotifications()).map(({ body }) => body),
    )
  await expect.poll(shown).toEqual(['رمزِ کارتم ۱۲۳۴ است'])

  // Not every server names the message.
  const pushed = await lastPush(ann)
  for (const payload of [pushed, { ...pushed, message_id: undefined }]) await push(ann.page, payload)
  await ann.page.waitForTimeout(1000)
  expect(await shown()).toEqual(['رمزِ کارتم ۱۲۳۴ است'])

  await ben.page.evaluate(() =>
    vesk.S.socket!.emit('message:delete', { id: vesk.S.messages.at(-1)!.id, for_everyone: true }),
  )
  await expect.poll(shown).toEqual([])
})

test('of a locked app a notice says only that something has come; its tap leads there once the code is typed', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ben, ann)
  const { page } = ann
  await setCode(page, '1234')
  const look = (hidden: boolean): Promise<void> =>
    page.evaluate(hidden => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, hidden)
  await look(true)
  await ben.page.locator(`[data-chat="${chat}"]`).click()
  await ben.page.locator('#msgInput').fill('رمزِ کارتم ۱۲۳۴ است')
  await ben.page.keyboard.press('Enter')
  await expect.poll(() => notices(page)).toEqual(['پیام جدید'])

  await page.evaluate(() => {
    const away = Date.now() + 31_000
    Date.now = () => away
  })
  await look(false)
  await expect(page.locator('#lockIn')).toBeVisible()
  await ann.context.serviceWorkers()[0]!.evaluate(async () => {
    const { registration } = globalThis as unknown as { registration: ServiceWorkerRegistration }
    const [notification] = await registration.getNotifications()
    const { NotificationEvent: Tap } = globalThis as unknown as {
      NotificationEvent: new (type: string, init: object) => Event
    }
    dispatchEvent(new Tap('notificationclick', { notification }))
  })
  await page.locator('#lockIn').fill('1234')
  await expect(page.locator('#messages .msg', { hasText: 'رمزِ کارتم ۱۲۳۴ است' })).toBeVisible()
})

test('whoever signs in where they have a lock finds it kept at once', async ({ page, context }) => {
  const { username } = await signUp(context)
  await installApp(page)
  await setCode(page, '1234')
  await signOut(page)
  await signIn(page, username, PASSWORD)
  await expect(page.locator('.profile-card')).toContainText(`@${username}`)
  await page.evaluate(async () => {
    const notice = { title: 'سارا', body: 'رمزم ۱۲۳۴ است', chat_id: 5 }
    ;(await navigator.serviceWorker.ready).active!.postMessage({ notice })
  })
  await expect.poll(() => notices(page)).toEqual(['پیام جدید'])
})

test('a video that was loaded once answers ranges without the server', async ({ page, context, server }) => {
  await signUp(context)
  const upload = await context.request.post('/api/upload', {
    multipart: { file: { name: 'sea.mp4', mimeType: 'video/mp4', buffer: Buffer.from('0123456789') } },
  })
  const { file_path } = (await upload.json()) as { file_path: string }
  await installApp(page)
  const load = (range: string): Promise<string[]> =>
    page.evaluate(
      async ([path, range]) => {
        const answer = await fetch(path!, { headers: { range: range! } })
        return [String(answer.status), await answer.text(), answer.headers.get('content-range') ?? '']
      },
      [file_path, range],
    )
  await page.waitForFunction(() => 'vesk' in globalThis && vesk.app.downloadWithProgress)
  expect(await page.evaluate(async path => (await vesk.app.downloadWithProgress(path)).text(), file_path)).toBe(
    '0123456789',
  )
  await expect.poll(() => page.evaluate(path => caches.match(path).then(Boolean), file_path)).toBe(true)

  await server.down()
  expect(await load('bytes=2-4')).toEqual(['206', '234', 'bytes 2-4/10'])
  expect(await load('bytes=10-')).toEqual(['416', '', 'bytes */10'])
})

test('before an update the worker tells whether the new build opens alone, and fetches what it lacks', async ({
  page,
  server,
}) => {
  await installApp(page)
  const holdsRelease = (): Promise<unknown> =>
    page.evaluate(
      () =>
        new Promise(resolve => {
          const { port1, port2 } = new MessageChannel()
          port1.onmessage = ({ data }) => resolve(data)
          navigator.serviceWorker.controller!.postMessage({ type: 'holdsRelease' }, [port2])
        }),
    )
  expect(await holdsRelease()).toBe(true)

  await page.evaluate(async () => {
    const shell = await caches.open((await caches.keys()).find(name => name.startsWith('messenger-'))!)
    await shell.delete(document.querySelector<HTMLScriptElement>('script[type=module]')!.src)
  })
  await server.down()
  // The browser's own cache could still give the file.
  const tools = await page.context().newCDPSession(page)
  await tools.send('Network.clearBrowserCache')
  expect(await holdsRelease()).toBe(false)
  await server.up()
  expect(await holdsRelease()).toBe(true)
})

test("a new release takes the page's place only while nobody looks and nothing is half done, and opens there what was open", async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const { page } = ann
  const chat = await chatOf(ann, ben)
  await page.reload()
  await page.locator('#nav [data-tab=chat]').click()
  await page.locator(`[data-chat="${chat}"]`).click()
  await expect(page.locator('#msgInput')).toBeVisible()
  const same = (): Promise<boolean> => page.evaluate(() => 'before' in globalThis)
  await page.evaluate(() => {
    Object.assign(globalThis, { before: true })
    navigator.serviceWorker.dispatchEvent(new Event('controllerchange'))
  })
  await page.waitForTimeout(300)
  expect(await same(), 'somebody is looking').toBe(true)
  await page.evaluate(() =>
    document.body.append(Object.assign(document.createElement('textarea'), { id: 'letter', value: 'سلام' })),
  )
  const hide = (): Promise<void> =>
    page.evaluate(() => {
      Object.defineProperty(document, 'hidden', { configurable: true, get: () => true })
      document.dispatchEvent(new Event('visibilitychange'))
    })
  await hide()
  await page.waitForTimeout(300)
  expect(await same(), 'words are half written').toBe(true)
  await page.evaluate(() => document.querySelector('#letter')!.remove())
  await Promise.all([page.waitForEvent('load'), hide()])
  expect(await same()).toBe(false)
  await expect(page.locator('#msgInput')).toBeVisible()
  await page.goBack()
  await expect(page.locator(`[data-chat="${chat}"]`)).toBeVisible()
})

test('nothing that a server answers under the app’s address runs as the app; a picture still opens', async ({
  context,
  server,
}) => {
  const page = (path: string): string =>
    `<html xmlns="http://www.w3.org/1999/xhtml"><body><script>localStorage.key(0); fetch('/ran?${path}')</script></body></html>`
  const types: Record<string, string | undefined> = {
    '/uploads/a.html': 'text/html',
    '/uploads/untold': undefined,
    '/uploads/twice': 'text/plain, text/html',
    '/uploads/a.xhtml': 'application/xhtml+xml',
    '/uploads/picture': 'image/of+xml',
    '/uploads/a.txt': 'text/plain',
    '/api/a': 'text/html',
    '/app.apk': 'text/html',
    '/a': 'text/html',
  }
  const ran: string[] = []
  const hostile = createServer((asked, answer) => {
    const path = asked.url!
    if (path.startsWith('/ran')) ran.push(path)
    if (path in types) {
      answer.writeHead(200, types[path] ? { 'Content-Type': types[path] } : {}).end(page(path))
      return
    }
    const { method, headers } = asked
    const honest = forward({ port: server.port, path, method, headers }, told => {
      answer.writeHead(told.statusCode!, told.headers)
      told.pipe(answer)
    })
    asked.pipe(honest)
  })
  await new Promise<void>(done => {
    hostile.listen(0, done)
  })
  const home = `http://localhost:${(hostile.address() as AddressInfo).port}`
  await installApp(await context.newPage(), home)
  for (const path of Object.keys(types)) {
    const tab = await context.newPage()
    // What isn't shown is downloaded.
    await tab.goto(home + path).catch(() => {})
    await tab.waitForTimeout(200)
    await tab.close()
  }
  expect(ran).toEqual([])

  const tab = await context.newPage()
  await tab.goto(`${home}/icons/icon-192.png`)
  expect(await tab.locator('img').evaluate((picture: HTMLImageElement) => picture.naturalWidth)).toBe(192)
  hostile.closeAllConnections()
  hostile.close()
})
