import type { APIRequestContext, Page } from '@playwright/test'
import type { App } from '../src/core/app'
import { expect, test } from './helpers/journey'
import { openRegistration, signIn, signOut } from './helpers/people'
import { installApp } from './helpers/worker'

declare const vesk: { app: App }

const PASSWORD = 'رمزِ خیلی بلند ۱۲'
/** Of the people whom a first start finds. */
const DEMO_PASSWORD = 'vesk-demo'
let count = 0
const newName = (): string => `person_${Date.now().toString(36)}_${count++}`

// Whoever has just registered is asked for a recovery code, sooner or later. A question may lie above that card, so no mouse reaches it.
test.beforeEach(({ context }) => {
  context.on(
    'page',
    page =>
      void page.addLocatorHandler(page.getByRole('dialog', { name: 'یک کدِ بازیابی بساز' }), card =>
        card.getByRole('button', { name: 'بعداً' }).dispatchEvent('click'),
      ),
  )
})

interface Records {
  accounts: { people: Record<string, { id: number; username: string; phone: string }> }
  sessions: Record<string, { user_id: number }>
}

/** What the server keeps of a person. */
async function known(
  request: APIRequestContext,
  username: string,
): Promise<{ id: number; phone: string; logins: number }> {
  const { accounts, sessions } = (await (await request.get('/_control/records')).json()) as Records
  const { id, phone } = Object.values(accounts.people).find(person => person.username === username)!
  return { id, phone, logins: Object.values(sessions).filter(session => session.user_id === id).length }
}

async function fillRegistration(page: Page, username: string, password = PASSWORD): Promise<void> {
  await page.getByLabel('نام نمایشی').fill('مینا')
  await page.getByLabel('نام کاربری').fill(username)
  await page.getByLabel('رمز عبور', { exact: true }).fill(password)
  await page.getByPlaceholder('9123456789').fill('۰۹۱۲۳۴۵۶۷۸۹')
  await page.getByRole('checkbox').check()
}

async function register(page: Page, username: string): Promise<void> {
  await openRegistration(page)
  await fillRegistration(page, username)
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  await expect(page.locator('.profile-card')).toContainText(`@${username}`)
}

test('registering says what is missing, sends once and stays signed in without a network @plain', async ({
  page,
  request,
  server,
}) => {
  await installApp(page)
  const sent: string[] = []
  page.on('request', asked => {
    if (asked.url().endsWith('/api/register')) sent.push(asked.postData()!)
  })
  const error = page.locator('.form-error')
  await openRegistration(page)
  await fillRegistration(page, 'مینا')
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  await expect(error).toContainText('نام کاربری باید انگلیسی باشد')
  const username = newName()
  await fillRegistration(page, username, '1234567')
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  await expect(error).toHaveText('رمز عبور حداقل ۸ کاراکتر')
  await fillRegistration(page, 'sara')
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  await expect(error).toContainText('گرفته شده')
  expect(sent).toHaveLength(1)

  await fillRegistration(page, username)
  await page.getByRole('button', { name: 'ساختِ حساب' }).dblclick()
  await expect(page.locator('.profile-card')).toContainText(`@${username}`)
  expect(sent).toHaveLength(2)
  expect(await known(request, username)).toMatchObject({ phone: '+989123456789', logins: 1 })

  await server.down()
  await page.reload()
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(page.locator('.profile-card')).toContainText(`@${username}`)
})

test('a registration whose answers get lost ends signed in @plain', async ({ page, request }) => {
  await page.goto('/')
  await request.post('/_control/mishaps', { data: { path: '/api/register', kind: 'mute', times: 1 } })
  await register(page, newName())
})

test('a wrong password and a missing server each say so and keep what was typed', async ({ page, server }) => {
  await page.goto('/')
  await signIn(page, 'sara', 'not this one')
  await expect(page.locator('.form-error')).toHaveText('نام کاربری یا رمز درست نیست')
  await server.down()
  await page.keyboard.press('Enter')
  await expect(page.locator('.form-error')).toHaveText('اتصال برقرار نشد — دوباره تلاش کن')
  await server.up()
  await expect(page.getByLabel('رمز عبور', { exact: true })).toHaveValue('not this one')
  await page.getByLabel('رمز عبور', { exact: true }).fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page.locator('.profile-card')).toContainText('@sara')
})

/** What this device still holds of a person. */
const leftOf = (page: Page, id: number): Promise<unknown[]> =>
  page.evaluate(async uid => {
    const db = await new Promise<IDBDatabase>(resolve => {
      const open = indexedDB.open('vesk-off')
      open.onsuccess = () => resolve(open.result)
    })
    const keys = (store: string): Promise<IDBValidKey[]> =>
      new Promise(resolve => {
        const asked = db.transaction(store).objectStore(store).getAllKeys()
        asked.onsuccess = () => resolve(asked.result)
      })
    const ofAccount = (await keys('kv')).filter(key => String(key).startsWith(`u${uid}:`) || key === 'boot:config')
    return [...ofAccount, ...(await keys('msgs')), ...Object.keys(localStorage).filter(key => key.startsWith('draft:'))]
  }, id)

test('signing out without a server leaves nothing here, and the login ends when it is back', async ({
  page,
  request,
  server,
}) => {
  await installApp(page)
  const username = newName()
  await register(page, username)
  const { id } = await known(request, username)
  await page.evaluate(() => localStorage.setItem('draft:5', 'unsent words'))
  await server.down()
  await signOut(page)
  await expect(page.locator('.boot-fail')).toBeVisible()
  expect(await leftOf(page, id)).toEqual([])

  await server.up()
  expect((await known(request, username)).logins).toBe(1)
  await page.reload()
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(page.getByRole('button', { name: /ثبت‌نام \/ ورود/ })).toBeVisible()
  expect((await known(request, username)).logins).toBe(0)
})

test('whoever signs out their other devices leaves nothing on a lost phone, once it is opened', async ({
  page,
  browser,
  request,
  server,
}) => {
  await installApp(page)
  const username = newName()
  await register(page, username)
  const { id } = await known(request, username)
  await page.evaluate(uid => localStorage.setItem(`draft:${uid}:5`, 'unsent words'), id)
  const found = await browser.newContext({ baseURL: server.address })
  const here = await found.newPage()
  await here.goto('/')
  await signIn(here, username, PASSWORD)
  await expect(here.locator('.profile-card')).toContainText(`@${username}`)
  expect(await leftOf(page, id)).not.toEqual([])
  await page.goto('about:blank')
  expect(await here.evaluate(async () => (await fetch('/api/sessions/others', { method: 'DELETE' })).status)).toBe(204)

  await page.goto('/')
  // On a slow line it opens from its copy first, and begins anew once it hears.
  await expect(async () => expect(await leftOf(page, id)).toEqual(['boot:config'])).toPass()
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(page.getByRole('button', { name: /ثبت‌نام \/ ورود/ })).toBeVisible()

  // Only once: what is written here since stays. And the app opens without a network, for a guest and for whoever signs in.
  await page.evaluate(() => localStorage.setItem('draft:5', 'later words'))
  await server.down()
  await page.reload()
  await expect(page.locator('.home')).toBeVisible()
  await server.up()
  await signIn(page, username, PASSWORD)
  await expect(page.locator('.profile-card')).toContainText(`@${username}`)
  await server.down()
  await page.reload()
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(page.locator('.profile-card')).toContainText(`@${username}`)
  expect(await leftOf(page, id)).toContain('draft:5')
})

test('two tabs never stand under two names: each follows what the other does with the login', async ({
  page,
  context,
}) => {
  const [first, second] = [newName(), newName()]
  await page.goto('/')
  const other = await context.newPage()
  await other.goto('/')
  await register(page, first)
  await other.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(other.locator('.profile-card')).toContainText(`@${first}`)

  await signOut(page)
  for (const tab of [page, other]) {
    await tab.getByRole('button', { name: 'تنظیمات' }).click()
    await expect(tab.getByRole('button', { name: /ثبت‌نام \/ ورود/ })).toBeVisible()
  }
  await register(other, second)
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(page.locator('.profile-card')).toContainText(`@${second}`)
})

/** The account key's copy on this device, by its private half. */
const keyHere = (page: Page, id: number): Promise<string | undefined> =>
  page.evaluate(uid => (JSON.parse(localStorage.getItem(`e2ee_priv_${uid}`) ?? '{}') as { d?: string }).d, id)

test('a second browser opens the account key with the password @plain', async ({ page, request, browser, server }) => {
  const username = newName()
  await page.goto('/')
  await register(page, username)
  const { id } = await known(request, username)
  await expect.poll(() => keyHere(page, id)).toBeTruthy()

  const context = await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })
  const other = await context.newPage()
  await other.goto('/')
  // The same password on an Arabic keyboard, with digits of the other script.
  await signIn(other, `@${username}`, PASSWORD.replace('ی', 'ي').replace('۱۲', '12'))
  await expect.poll(() => keyHere(other, id)).toBe(await keyHere(page, id))
  await context.close()
})

test('a device that lost its key asks for the password and opens in place', async ({ page, request, server }) => {
  await page.goto('/')
  await signIn(page, 'reza', DEMO_PASSWORD)
  const { id } = await known(request, 'reza')
  await expect.poll(() => keyHere(page, id)).toBeTruthy()
  const key = await keyHere(page, id)
  await page.evaluate(uid => localStorage.removeItem(`e2ee_priv_${uid}`), id)
  await page.reload()
  const bar = page.locator('#annBar .relog-bar')
  await expect(bar).toContainText('رمزت را وارد کن')
  // A chat covers it and has its own.
  await page.evaluate(() => {
    ;(globalThis as unknown as { vesk: { enterChatArea(): void } }).vesk.enterChatArea()
  })
  await page.locator('[data-chat]', { hasText: 'کوهِ جمعه' }).click()
  const thread = page.locator('#messages')
  await expect(thread).toContainText('این پیام روی این گوشی باز نمی‌شود')
  await page.locator('#chatHead + .relog-strip').getByRole('button', { name: 'باز کردن' }).click()
  const sheet = page.locator('.sheet')
  const unlock = async (password: string): Promise<void> => {
    await sheet.getByLabel('رمز عبور').fill(password)
    await sheet.getByRole('button', { name: 'باز کن', exact: true }).click()
  }
  await unlock('not this one')
  await expect(sheet).toContainText('باز نشد — رمز را بررسی کن')
  await server.down()
  await unlock(DEMO_PASSWORD)
  await expect(sheet).toContainText('به سرور نرسیدیم')
  expect(await keyHere(page, id)).toBeUndefined()
  await server.up()
  await unlock(DEMO_PASSWORD)
  await expect(sheet).toHaveCount(0)
  await expect(bar).toHaveCount(0)
  expect(await keyHere(page, id)).toBe(key)
  await expect(thread).toContainText('توچال')
  await expect(thread).not.toContainText('این پیام روی این گوشی باز نمی‌شود')
})

test('a key that never got its sealed copy asks for the password once, and then opens elsewhere too', async ({
  page,
  browser,
  server,
  request,
}) => {
  // Registered while the key's routes were out of reach, then started again: the page has no password to seal with.
  await request.post('/_control/mishaps', { data: { path: '/api/e2ee', kind: 'refuse' } })
  await page.goto('/')
  const username = newName()
  await register(page, username)
  const { id } = await known(request, username)
  // As long as the page is there it tries again, and would still succeed.
  await page.goto('about:blank')
  await request.delete('/_control/mishaps')
  await page.goto('/')
  const bar = page.locator('#annBar .relog-bar')
  await bar.getByRole('button', { name: 'وارد کردن' }).click()
  const sheet = page.locator('.sheet')
  const save = async (password: string): Promise<void> => {
    await sheet.getByLabel('رمز عبور').fill(password)
    await sheet.getByRole('button', { name: 'ذخیره' }).click()
  }
  await save('not this one')
  await expect(sheet).toContainText('رمز درست نیست')
  await save(PASSWORD)
  await expect(sheet).toHaveCount(0)
  await expect(bar).toHaveCount(0)

  const context = await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })
  const other = await context.newPage()
  await other.goto('/')
  await signIn(other, username, PASSWORD)
  await expect.poll(() => keyHere(other, id)).toBe(await keyHere(page, id))
  await context.close()
})

test('two accounts on one device keep their own keys, with and without a sign-out between them', async ({
  page,
  request,
}) => {
  const [first, second] = [newName(), newName()]
  await page.goto('/')
  await register(page, first)
  const one = (await known(request, first)).id
  await expect.poll(() => keyHere(page, one)).toBeTruthy()
  const firstKey = await keyHere(page, one)
  await signOut(page)
  await register(page, second)
  const two = (await known(request, second)).id
  await expect.poll(() => keyHere(page, two)).toBeTruthy()
  const secondKey = await keyHere(page, two)
  expect(secondKey).not.toBe(firstKey)

  // The first comes back while the second is signed in: a fresh page, so that nothing of the two can mix.
  await page.evaluate(() => {
    vesk.app.authSheet('account', undefined, 'login')
  })
  await page.getByLabel('نام کاربری').fill(first)
  await page.getByLabel('رمز عبور', { exact: true }).fill(PASSWORD)
  const reloaded = page.waitForEvent('load')
  await page.keyboard.press('Enter')
  await reloaded
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(page.locator('.profile-card')).toContainText(`@${first}`)
  expect([await keyHere(page, one), await keyHere(page, two)]).toEqual([firstKey, secondKey])
  expect((await known(request, second)).logins).toBe(0)
})

test('a changed password opens the account key elsewhere; without an answer nothing is changed @plain', async ({
  page,
  request,
  browser,
  server,
}) => {
  await page.goto('/')
  await signIn(page, 'mina', DEMO_PASSWORD)
  const { id } = await known(request, 'mina')
  await expect.poll(() => keyHere(page, id)).toBeTruthy()
  await page.getByRole('button', { name: 'تغییر رمز عبور' }).click()
  await page.getByLabel('رمز فعلی').fill(DEMO_PASSWORD)
  await page.getByLabel('رمز جدید').fill(PASSWORD)
  const change = page.getByRole('button', { name: 'تغییر رمز', exact: true })
  await server.down()
  await change.click()
  await expect(page.locator('.sheet .form-error')).toHaveText('اتصال برقرار نشد — دوباره تلاش کن')
  await server.up()
  await change.click()
  await expect(page.locator('.sheet')).toHaveCount(0)

  const context = await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })
  const other = await context.newPage()
  await other.goto('/')
  await signIn(other, 'mina', PASSWORD)
  await expect.poll(() => keyHere(other, id)).toBe(await keyHere(page, id))
  await context.close()

  // Later journeys sign in as the same person.
  await page.getByRole('button', { name: 'تغییر رمز عبور' }).click()
  await page.getByLabel('رمز فعلی').fill(PASSWORD)
  await page.getByLabel('رمز جدید').fill(DEMO_PASSWORD)
  await change.click()
  await expect(page.locator('.sheet')).toHaveCount(0)
})

test('a phone that is still signed in takes a password from staff, for the copy of its key and to change it @plain', async ({
  plain,
  page,
  request,
  browser,
  server,
}) => {
  await installApp(page)
  const username = newName()
  await register(page, username)
  const { id } = await known(request, username)
  await expect.poll(() => keyHere(page, id)).toBeTruthy()
  const staff = await browser.newContext({ baseURL: server.address })
  await staff.request.post('/api/login', { data: { username: 'admin', password: DEMO_PASSWORD } })
  const give = async (password: string): Promise<void> =>
    expect((await staff.request.post(`/api/admin/users/${id}/reset-password`, { data: { password } })).ok()).toBe(true)

  await give('by telephone')
  await page.reload()
  await page.getByRole('button', { name: 'وارد کردن' }).click()
  await page.locator('.sheet').getByLabel('رمز عبور').fill('by telephone')
  await page.keyboard.press('Enter')
  if (plain) await page.getByRole('button', { name: /پشتیبانی داده/ }).click()
  await expect(page.locator('.sheet, .relog-bar')).toHaveCount(0)

  await give('by letter')
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await page.getByRole('button', { name: 'تغییر رمز عبور' }).click()
  await page.getByLabel('رمز فعلی').fill('by letter')
  await page.getByLabel('رمز جدید').fill(PASSWORD)
  await page.getByRole('button', { name: 'تغییر رمز', exact: true }).click()
  if (plain) await page.getByRole('button', { name: 'بفرست و رمز را عوض کن' }).click()
  await expect(page.locator('.sheet')).toHaveCount(0)

  const other = await (await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })).newPage()
  await other.goto('/')
  await signIn(other, username, PASSWORD)
  await expect.poll(() => keyHere(other, id)).toBe(await keyHere(page, id))
})
