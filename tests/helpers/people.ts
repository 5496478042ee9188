import { expect, type Browser, type BrowserContext, type BrowserContextOptions, type Page } from '@playwright/test'
import type { App } from '../../src/core/app'
import type { S } from '../../src/core/state'
import type { OwnServer } from './server'
import { installApp } from './worker'

declare const vesk: { app: App; S: typeof S; switchTab(tab: string): void; enterChatArea(): void }

let count = 0

export const PASSWORD = 'a long password'

/** A new person, signed in to this context as far as the server knows; the page learns of it when it loads. `money` lies in the wallet. */
export async function signUp(
  context: BrowserContext,
  money = 0,
): Promise<{ username: string; id: number; token: string }> {
  const bonus = (signup_bonus: number): Promise<unknown> =>
    context.request.post('/_control/settings', { data: { signup_bonus } })
  if (money) await bonus(money)
  const username = `guest_${Date.now().toString(36)}_${count++}`
  const answer = await context.request.post('/api/register', {
    data: {
      username,
      password: PASSWORD,
      display_name: 'مهمان',
      phone: `+98912${String(Date.now() + count).slice(-7)}`,
    },
  })
  if (money) await bonus(0)
  expect(answer.ok(), await answer.text()).toBe(true)
  const { user, token } = (await answer.json()) as { user: { id: number }; token: string }
  return { username, id: user.id, token }
}

/** Whoever is signed in buys a plan of 20 GB. */
export async function buyPlan({ request }: Page): Promise<{ id: number; note: string }> {
  const name = `plan_${Date.now().toString(36)}_${count++}`
  const { plans } = (await (await request.get('/api/plans')).json()) as {
    plans: { id: number; gb: number; service_type: string }[]
  }
  const { id } = plans.find(({ gb, service_type }) => gb === 20 && service_type === 'regular')!
  const order = await request.post('/api/orders', { data: { plan_id: id, custom_name: name, order_key: name } })
  expect(order.ok(), await order.text()).toBe(true)
  return ((await (await request.get('/api/services')).json()) as { services: { id: number; note: string }[] })
    .services[0]!
}

/** The account's key is open and the realtime link is up. */
export const ready = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => 'vesk' in globalThis && vesk.S.e2eeReady && vesk.S.socket?.connected)

/** Somebody new who looks at the chat list. */
export async function reader(
  browser: Browser,
  server: OwnServer,
  options: BrowserContextOptions = {},
): Promise<{ page: Page; id: number; context: BrowserContext }> {
  const context = await browser.newContext({ baseURL: server.address, permissions: ['notifications'], ...options })
  const { id } = await signUp(context)
  const page = await context.newPage()
  // The card that offers the address book isn't what this is about.
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await ready(page)
  await page.evaluate(() => vesk.enterChatArea())
  return { page, id, context }
}

/** A private chat of two, as both of their lists show it. */
export async function chatOf(one: { page: Page }, other: { page: Page; id: number }): Promise<number> {
  const answer = await one.page.request.post('/api/chats/private', { data: { user_id: other.id } })
  const { chat } = (await answer.json()) as { chat: { id: number } }
  await Promise.all([one, other].map(({ page }) => page.evaluate(() => vesk.app.refreshChats())))
  return chat.id
}

/** Turns the app lock on. */
export async function setCode(page: Page, code: string): Promise<void> {
  await page.evaluate(() => vesk.switchTab('profile'))
  await page.getByRole('button', { name: 'قفل برنامه' }).click()
  await page.getByLabel('رمز عددی').fill(code)
  await page.getByLabel('تکرار رمز').fill(code)
  await page.getByRole('button', { name: 'فعال‌سازی' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

export async function openRegistration(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await page.getByRole('button', { name: /ثبت‌نام \/ ورود/ }).click()
}

/** A new account as the app itself makes it: another device can open its messages. */
export async function register(page: Page, username: string, name = 'مشتری'): Promise<void> {
  await openRegistration(page)
  await page.getByLabel('نام نمایشی').fill(name)
  await page.getByLabel('نام کاربری').fill(username)
  await page.locator('#a3_pass').fill(PASSWORD)
  await page.locator('#a3_phone').fill(`912${String(Date.now() + count++).slice(-7)}`)
  await page.locator('#a3_terms').check()
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  await ready(page)
}

export async function signIn(page: Page, username: string, password: string): Promise<void> {
  await openRegistration(page)
  await page.getByRole('tab', { name: 'ورود' }).click()
  await page.getByLabel('نام کاربری').fill(username)
  await page.getByLabel('رمز عبور', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

export async function signOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await page.getByRole('button', { name: 'خروج از حساب' }).click()
  const reloaded = page.waitForEvent('load')
  await page.getByRole('button', { name: 'خروج', exact: true }).click()
  await reloaded
}
