import type { Page, Worker } from '@playwright/test'

/** Opens the app and waits until the whole of it is on the device. */
export async function installApp(page: Page, address = '/'): Promise<Worker> {
  await page.goto(address)
  await page.evaluate(async () => {
    await navigator.serviceWorker.ready
    if (!navigator.serviceWorker.controller) {
      await new Promise(resolve => {
        navigator.serviceWorker.addEventListener('controllerchange', resolve, { once: true })
      })
    }
  })
  return page.context().serviceWorkers()[0]!
}

/** What stands on the device's screen. Chromium forgets a notice that is asked for while it is just being shown. */
export async function notices(page: Page): Promise<string[]> {
  await page.waitForTimeout(1000)
  return page.evaluate(async () =>
    (await (await navigator.serviceWorker.ready).getNotifications()).map(({ title, body }) => title + body),
  )
}

/** What the server pushed to somebody last. */
export async function lastPush({ page, id }: { page: Page; id: number }): Promise<object> {
  const { pushes } = (await (await page.request.get('/_control/pushes')).json()) as {
    pushes: { user_id: number; payload: object }[]
  }
  return pushes.findLast(({ user_id }) => user_id === id)!.payload
}

/** Delivers a push as a push service would. */
export async function push(page: Page, payload: unknown): Promise<void> {
  const tools = await page.context().newCDPSession(page)
  const registration = new Promise<string>(resolve => {
    tools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      if (registrations[0]) resolve(registrations[0].registrationId)
    })
  })
  await tools.send('ServiceWorker.enable')
  await tools.send('ServiceWorker.deliverPushMessage', {
    origin: new URL(page.url()).origin,
    registrationId: await registration,
    data: JSON.stringify(payload),
  })
  await tools.detach()
}
