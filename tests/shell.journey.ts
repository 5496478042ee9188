import { expect, test } from './helpers/journey'

test('in the shell, framed as a phone: the gate asks, the phone is registered, an invite from outside comes in', async ({
  page,
  server,
  request,
}) => {
  const signUp = await request.post('/api/register', {
    data: {
      username: 'shell_guest',
      password: 'correct horse 12',
      display_name: 'مهمانِ پوسته',
      phone: '+989121110000',
    },
  })
  const { token } = (await signUp.json()) as { token: string }

  await page.goto('/phone')
  await page.waitForURL('http://shell.localhost:*/phone')
  const phone = page.frameLocator('iframe')
  await phone.locator('#nav').waitFor()
  await page.evaluate(login => {
    localStorage.setItem('vesk_tok', login)
  }, token)
  await page.reload()

  const registered = page.waitForRequest(asked => asked.url().endsWith('/api/push/fcm/register'))
  await phone.getByRole('dialog', { name: 'اعلان‌ها را روشن کن' }).getByRole('button').click()
  const answer = await (await registered).response()
  expect(answer?.ok()).toBe(true)
  await expect(phone.locator('#notifGate')).toHaveCount(0)

  await page.getByLabel('لینک از برنامهٔ دیگر').fill(`${server.address}/?join=nobody`)
  const looked = page.waitForRequest(asked => asked.url().endsWith('/api/invite/nobody'))
  await page.getByRole('button', { name: 'باز کردن' }).click()
  await looked
})

test('support has answered: a tap on the notification leads there, out of an open chat too', async ({
  page,
  server,
}) => {
  const answer = await page.request.post('/api/login', { data: { username: 'reza', password: 'vesk-demo' } })
  const { token } = (await answer.json()) as { token: string }
  await page.addInitScript(login => {
    for (const [key, value] of Object.entries({
      vesk_tok: login,
      contacts_synced: '1',
      'shell-sim': '{"notifications":"granted"}',
    }))
      localStorage.setItem(key, value)
  }, token)
  await page.goto(`http://shell.localhost:${server.port}`)
  await page.locator('[data-tab="chat"]').click()
  const chat = page.locator('[data-chat]').first()
  await page.evaluate(`shellSim.showNotification({ chat_id: ${await chat.getAttribute('data-chat')} })`)
  await page.evaluate('shellSim.showNotification({ chat_id: 999 })')
  await chat.click()
  await expect(page.locator('#msgInput')).toBeVisible()
  await expect
    .poll(() => page.evaluate('VeskPhone.plugins.Push.shown().then(all => all.map(({ data }) => data.chat_id))'))
    .toEqual([999])
  await page.evaluate('shellSim.tapNotification({ go: "support" })')
  await expect(page.getByRole('button', { name: 'تیکت جدید' })).toBeVisible()
  await expect(page.locator('#msgInput')).toBeHidden()
  await page.goBack()
  await chat.click()
  await page.evaluate('vesk.sheet("")')
  await page.evaluate('shellSim.tapNotification({ go: "home" })')
  await expect(page.locator('.globe')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.goBack()
  await expect(chat).toBeVisible()
  await page.goto(`http://shell.localhost:${server.port}/?section=wallet`)
  await expect(page.getByRole('button', { name: 'افزایش موجودی' })).toBeVisible()
})

test('the shell starts through its second server when the first is dead', async ({ browser, server }) => {
  const context = await browser.newContext({ serviceWorkers: 'block' })
  // Port 9 is nobody's.
  await context.addInitScript(
    origins => {
      Object.defineProperty(globalThis, '__VESK_NATIVE__', { get: () => ({ origins }), set: () => {} })
    },
    ['http://localhost:9', server.address],
  )
  const page = await context.newPage()
  const asked = page.waitForResponse(answer => answer.url() === `${server.address}/api/config` && answer.ok())
  await page.goto(`http://shell.localhost:${server.port}/`)
  await asked
  await expect(page.locator('#nav')).toBeVisible()
  await expect(page.locator('#offBar')).toHaveCount(0)
  await context.close()
})
