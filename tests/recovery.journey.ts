import type { Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { chatOf, reader, ready } from './helpers/people'

declare const vesk: { app: App; S: typeof S }

const PASSWORD = 'a long password'
const FRESH = 'رمزِ تازهٔ من ۱۴'

async function openRecovery(page: Page, username: string): Promise<void> {
  await page.goto('/')
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await page.getByRole('button', { name: /ثبت‌نام \/ ورود/ }).click()
  await page.getByRole('tab', { name: 'ورود' }).click()
  await page.getByLabel('نام کاربری').fill(username)
  await page.getByRole('button', { name: 'فراموشی رمز؟' }).click()
}

const inPane = (page: Page, label: string): ReturnType<Page['locator']> =>
  page.locator('[data-pane]:visible').getByLabel(label, { exact: true })

async function useCode(page: Page, code: string): Promise<void> {
  await page.getByRole('tab', { name: /کد دارم/ }).click()
  await inPane(page, 'رمزِ موقت یا کدِ بازیابی').fill(code)
  await inPane(page, 'رمز جدید').fill(FRESH)
  await page.getByRole('button', { name: 'تغییر رمز عبور' }).click()
}

const nameOf = (page: Page): Promise<string> =>
  page.evaluate(async () => ((await (await fetch('/api/config')).json()) as { me: { username: string } }).me.username)

test('a recovery code brings account and messages back in a new browser, though the last answer got lost @plain', async ({
  browser,
  server,
  request,
}) => {
  const [owner, friend] = await Promise.all([reader(browser, server), reader(browser, server)])
  const chat = await chatOf(friend, owner)
  await friend.page.locator(`[data-chat="${chat}"]`).click()
  await friend.page.getByRole('textbox', { name: 'پیام', exact: true }).fill('راز قدیمی')
  await friend.page.getByRole('button', { name: 'ارسال' }).click()
  await expect(owner.page.locator('.chat-row').first()).toContainText('راز قدیمی')
  const username = await nameOf(owner.page)

  await owner.page.evaluate(() => vesk.app.recoveryCodeSheet())
  await owner.page.getByRole('button', { name: 'ساختِ کدِ بازیابی' }).click()
  const code = await owner.page.locator('.rc-code').innerText()
  // The screenshot is what most people manage: the picture is there at once, and whole.
  await expect(owner.page.locator('.rc-picture canvas')).toBeInViewport({ ratio: 1 })
  await owner.page.getByRole('button', { name: /ذخیره کردم/ }).click()
  await expect(owner.page.locator('.sheet')).toHaveCount(0)

  const other = await (await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })).newPage()
  await openRecovery(other, username)
  await request.post('/_control/mishaps', { data: { path: '/api/password/recover/finish', kind: 'mute', times: 1 } })
  await useCode(other, code.toLowerCase().replaceAll('-', ' '))
  await expect(other.locator('.profile-card')).toContainText(`@${username}`)
  // The used code is gone, so a new one is offered.
  await expect(other.getByRole('button', { name: 'ساختِ کدِ بازیابی' })).toBeVisible()
  await other.keyboard.press('Escape')
  await other.evaluate(id => vesk.app.openChat(id), chat)
  await expect(other.locator('#chatView')).toContainText('راز قدیمی')

  // The first device learns of it by itself: its page begins anew.
  await owner.page.waitForFunction(() => typeof vesk === 'object' && vesk.S.guest)
  await owner.page.getByRole('button', { name: 'تنظیمات' }).click()
  await expect(owner.page.getByRole('button', { name: /ثبت‌نام \/ ورود/ })).toBeVisible()
  const enters = async (password: string): Promise<boolean> =>
    (await request.post('/api/login', { data: { username, password } })).ok()
  expect([await enters(PASSWORD), await enters(FRESH)]).toEqual([false, true])
})

test('a wrong code, a missing network and too many tries each say so and keep what was typed', async ({
  page,
  server,
  request,
}) => {
  await openRecovery(page, 'reza')
  await useCode(page, 'WRNG-CODE-WRNG-CODE')
  const field = page.locator('.field', { has: page.locator('#rc_code') })
  await expect(field).toContainText('این کد برای این حساب درست نیست')
  await server.down()
  const send = page.getByRole('button', { name: 'تغییر رمز عبور' })
  await send.click()
  await expect(page.locator('.form-error')).toHaveText('اتصال به سرور برقرار نشد')
  await server.up()
  const guess = Buffer.alloc(32).toString('base64')
  for (let tries = 0; tries < 10; tries++)
    await request.post('/api/password/recover/verify', { data: { username: 'reza', rc_auth: guess } })
  await send.click()
  await expect(page.locator('.form-error')).toContainText('تلاش‌های ناموفق زیاد شد')
  await expect(page.locator('#rc_code')).toHaveValue('WRNG-CODE-WRNG-CODE')
  await expect(page.locator('#rc_new')).toHaveValue(FRESH)
})

test('approved help finds the phone that asked, also after the app was closed', async ({ page, request }) => {
  await openRecovery(page, 'reseller')
  await inPane(page, 'شماره موبایلی که با آن ثبت‌نام کردی').fill('09120000000')
  await page.getByRole('button', { name: 'ارسالِ درخواست' }).click()
  await expect(page.getByText('درخواستت برای')).toContainText('@reseller')
  await page.getByRole('button', { name: 'الان بررسی کن' }).click()
  await expect(page.locator('.toast')).toContainText('هنوز تأیید نشده')

  await page.goto('about:blank')
  expect(
    await (await request.post('/_control/password-help', { data: { username: 'reseller', approve: true } })).json(),
  ).toMatchObject({ delivered: true })
  await page.goto('/')
  await expect(page.getByRole('heading', { name: /حسابت تأیید شد/ })).toBeVisible()
  await expect(page.locator('.strength')).toHaveText('رمزی بساز که حدس‌زدنی نباشد')
  await page.getByLabel('رمزِ جدید — دست‌کم ۸ حرف').fill(FRESH)
  await expect(page.locator('.strength')).toHaveText('عالی 💪')
  const again = page.getByLabel('تکرارِ رمزِ جدید')
  await again.fill('something else')
  await page.keyboard.press('Enter')
  await expect(page.locator('.auth-overlay')).toContainText('دو رمز یکی نیستند')
  await again.fill(FRESH)
  await page.keyboard.press('Enter')
  // No code of ours opens the messages: the earlier password still does.
  await page.getByRole('button', { name: 'رمزِ قبلی را یادم هست' }).click()
  await page.locator('.sheet').getByLabel('رمز عبور').fill('vesk-demo')
  await page.getByRole('button', { name: 'باز کن', exact: true }).click()
  await expect(page.locator('.toast')).toContainText('پیام‌ها باز شدند')
  await expect(page.locator('.relog-bar')).toHaveCount(0)
})

async function register(page: Page, phone = '9123456789'): Promise<string> {
  const username = `new_${Date.now().toString(36)}`
  await page.goto('/')
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await page.getByRole('button', { name: /ثبت‌نام \/ ورود/ }).click()
  await page.getByLabel('نام نمایشی').fill('تازه‌وارد')
  await page.getByLabel('نام کاربری').fill(username)
  await page.getByLabel('رمز عبور', { exact: true }).fill(PASSWORD)
  await page.getByPlaceholder('9123456789').fill(phone)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  return username
}

test('somebody new is asked for a recovery code once, and can put it off', async ({ page }) => {
  await register(page)
  const card = page.getByRole('dialog', { name: 'یک کدِ بازیابی بساز' })
  await card.getByRole('button', { name: 'بعداً' }).click()
  await expect(card).toHaveCount(0)
  await page.reload()
  await page.waitForTimeout(3000)
  await expect(card).toHaveCount(0)
})

test('a newcomer makes a code without being asked for the password; later only whoever knows it makes another', async ({
  page,
  request,
}) => {
  const username = await register(page)
  await page.getByRole('button', { name: 'ساختنِ کد' }).click()
  await page.getByRole('button', { name: 'ساختِ کدِ بازیابی' }).click()
  const first = await page.locator('.rc-code').innerText()
  await page.getByRole('button', { name: /ذخیره کردم/ }).click()
  await expect(page.locator('.sheet')).toHaveCount(0)

  await request.post('/_control/clock', { data: { ms: 11 * 60_000 } })
  await page.evaluate(() => vesk.app.recoveryCodeSheet())
  const make = async (): Promise<void> => {
    await page.getByRole('button', { name: 'ساختِ کدِ تازه' }).click()
    await page.getByRole('button', { name: 'تأیید' }).click()
  }
  await make()
  const question = page.getByRole('dialog', { name: 'رمزت را وارد کن' })
  const password = question.getByLabel('رمز عبور', { exact: true })
  await password.fill('a guess')
  await question.getByRole('button', { name: 'ادامه' }).click()
  await expect(question).toContainText('رمز درست نیست')
  await question.getByRole('button', { name: 'فراموشی رمز؟' }).click()
  await expect(page.locator('.recovery').getByLabel('نام کاربری').first()).toHaveValue(username)
  await page.getByRole('button', { name: 'بازگشت', exact: true }).first().click()

  // The server does it, and no answer comes, not even to the question what it has.
  await make()
  await expect(password).toBeVisible()
  await request.post('/_control/mishaps', { data: { path: '/api/e2ee/recovery-code', kind: 'mute' } })
  await password.fill(PASSWORD)
  await page.keyboard.press('Enter')
  await expect(question.getByRole('alert')).not.toBeEmpty()
  await request.delete('/_control/mishaps')
  const kept = async (): Promise<string> =>
    ((await (await page.request.get('/api/e2ee/recovery-code')).json()) as { blob: string }).blob
  const landed = await kept()
  await question.getByRole('button', { name: 'انصراف' }).click()
  await expect(page.locator('.sheet .form-error')).toContainText('شاید کدِ قبلی‌ات دیگر کار نکند')
  await make()
  const second = await page.locator('.rc-code').innerText()
  expect([await kept(), second === first]).toEqual([landed, false])
})

test('a new password by SMS or from staff lets people into their own devices, and opens their messages there @plain', async ({
  plain,
  page,
  browser,
  request,
  server,
}) => {
  await request.post('/_control/settings', { data: { otp_enabled: true } })
  const phone = `912${String(Date.now()).slice(-7)}`
  const username = await register(page, phone)
  await page.getByRole('dialog', { name: 'یک کدِ بازیابی بساز' }).getByRole('button', { name: 'بعداً' }).click()
  await ready(page)
  const notes = await page.evaluate(async () => {
    const body = JSON.stringify({ user_id: vesk.S.me!.id })
    const headers = { 'Content-Type': 'application/json' }
    const answer = await fetch('/api/chats/private', { method: 'POST', headers, body })
    await vesk.app.refreshChats()
    return ((await answer.json()) as { chat: { id: number } }).chat.id
  })
  await page.evaluate(id => vesk.app.openChat(id), notes)
  await page.getByRole('textbox', { name: 'پیام', exact: true }).fill('راز قدیمی')
  await page.getByRole('button', { name: 'ارسال' }).click()
  await expect(page.locator('#chatView')).toContainText('راز قدیمی')

  /** `fromOutside`: this device knows the account by its proof, which the server may have lost with the new password. */
  const signIn = async (on: Page, password: string, fromOutside = false): Promise<void> => {
    await on.getByLabel('نام کاربری').fill(username)
    await on.getByLabel('رمز عبور', { exact: true }).fill(password)
    await on.keyboard.press('Enter')
    if (fromOutside && plain) await on.getByRole('button', { name: /پشتیبانی داده/ }).click()
    await ready(on)
    await on.evaluate(id => vesk.app.openChat(id), notes)
    await expect(on.locator('#chatView')).toContainText('راز قدیمی')
  }
  const other = await (await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })).newPage()
  await openRecovery(other, username)
  await other.getByRole('button', { name: 'بازگشت به ورود' }).last().click()
  await signIn(other, PASSWORD)
  // An open page would begin anew by itself once its login has ended.
  await other.goto('about:blank')

  const signOut = async (on: Page): Promise<void> => {
    const reloaded = on.waitForEvent('load')
    await on.evaluate(() => vesk.app.signOutHere().then(() => location.reload()))
    await reloaded
  }
  await signOut(page)
  await openRecovery(page, username)
  await page.getByRole('tab', { name: 'پیامک' }).click()
  await inPane(page, 'شماره موبایل').fill(`0${phone}`)
  await page.getByRole('button', { name: 'دریافت کد' }).click()
  await expect(page.locator('.toast')).toContainText('کد پیامک شد')
  const { sms } = (await (await request.get('/_control/sms')).json()) as { sms: Record<string, string> }
  await inPane(page, 'کد پیامکی').fill(sms[`+98${phone}`]!)
  await inPane(page, 'رمز جدید').fill(FRESH)
  await page.getByRole('button', { name: 'تغییر رمز عبور' }).click()
  await expect(page.locator('.form-error')).toContainText('رمز تغییر کرد')
  await signIn(page, FRESH)
  // It was signed out there, and the first device has left a new copy of the key.
  await openRecovery(other, username)
  await other.getByRole('button', { name: 'بازگشت به ورود' }).last().click()
  await signIn(other, FRESH)

  const staff = await browser.newContext({ baseURL: server.address })
  await staff.request.post('/api/login', { data: { username: 'admin', password: 'vesk-demo' } })
  const id = await page.evaluate(() => vesk.S.me!.id)
  const given = await staff.request.post(`/api/admin/users/${id}/reset-password`, {
    data: { password: 'by telephone' },
  })
  expect(given.ok(), await given.text()).toBe(true)
  await signOut(other)
  await openRecovery(other, username)
  await other.getByRole('button', { name: 'بازگشت به ورود' }).last().click()
  await signIn(other, 'by telephone', true)
  // Now that one of them has moved the account to its proof, the other one only signs in.
  await signOut(page)
  await openRecovery(page, username)
  await page.getByRole('button', { name: 'بازگشت به ورود' }).last().click()
  await signIn(page, 'by telephone')
  await request.post('/_control/settings', { data: { otp_enabled: false } })
})
