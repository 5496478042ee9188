import type { Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'

declare const vesk: { app: App; S: typeof S }

const profile = (page: Page) => page.locator('.profile-screen')
const button = (page: Page, name: string | RegExp) => profile(page).getByRole('button', { name })
const openChat = (page: Page, chat: number): Promise<void> => page.locator(`[data-chat="${chat}"]`).click()
const toast = (page: Page, words: string): Promise<void> =>
  expect(page.locator('.toast', { hasText: words })).toBeVisible()

const sendPhoto = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 200 })
    canvas.getContext('2d')!.fillRect(0, 0, 300, 100)
    const photo = await new Promise<Blob | null>(resolve => {
      canvas.toBlob(resolve, 'image/jpeg')
    })
    await vesk.app.sendFile(new File([photo!], 'a.jpg', { type: 'image/jpeg' }), {})
  })

test('a sealed photo is found again on the page of who sent it, and leads back to its message', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  await openChat(ann.page, chat)
  await sendPhoto(ann.page)

  const { page } = ben
  await openChat(page, chat)
  await expect(page.locator('.msg')).toHaveCount(1)
  // As after a start: nothing has been opened yet.
  await page.evaluate(() => {
    for (const { id } of vesk.S.messages) vesk.app.e2eeMediaForget(id)
  })
  await page.getByRole('button', { name: /نمایه$/ }).click()
  await expect(profile(page).getByRole('tab')).toHaveText('رسانه ۱')
  const picture = profile(page).locator('.sh-tile img')
  await expect.poll(() => picture.evaluate((node: HTMLImageElement) => node.naturalWidth)).toBe(300)

  await button(page, 'عکس').click()
  // It stood in the chat behind all the time; whoever is led there sees it light up.
  const lit = page.locator('.msg.ui-flash').waitFor()
  await page.getByRole('button', { name: 'رفتن به پیام' }).click()
  await lit
  await expect(profile(page)).toHaveCount(0)
})

test('who is blocked sees no more of a person, and it is undone where it was done; Back leads back step by step', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  await openChat(ann.page, chat)
  await ann.page.locator('#chInfo').click()
  await expect(profile(ann.page)).toContainText('آنلاین')
  await button(ann.page, 'مسدود کردنِ کاربر').click()
  // The line is gone again once the server has said yes.
  await ann.page.route('**/api/users/*', route => route.abort())
  await ann.page.getByRole('button', { name: 'مسدود کن' }).click()
  await expect(button(ann.page, 'رفع مسدودی')).toBeVisible()
  await ann.page.unroute('**/api/users/*')

  await ben.page.evaluate(id => vesk.app.openUserProfile(id), ann.id)
  await expect(profile(ben.page)).toContainText('آخرین بازدید مخفی')

  await button(ann.page, 'رفع مسدودی').click()
  await expect(button(ann.page, 'مسدود کردنِ کاربر')).toBeVisible()
  await button(ann.page, 'بی‌صدا').click()
  await expect(button(ann.page, 'صدادار')).toBeVisible()
  await ann.page.keyboard.press('Escape')
  await expect(profile(ann.page)).toHaveCount(0)
  await expect(ann.page.locator('#chatView.open #chMuted')).toBeVisible()
  await expect(ann.page.locator('#composer')).toBeVisible()
  await ann.page.evaluate(() => history.back())
  await expect(ann.page.locator('#chatView.open')).toHaveCount(0)
})

test('from a group to one of its people and into a chat with them; without a network the page stands as it was', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const made = await ann.page.request.post('/api/chats', {
    data: { type: 'group', title: 'کوهنوردی', description: 'هر جمعه' },
  })
  const {
    chat: { id },
  } = (await made.json()) as { chat: { id: number } }
  await ann.page.request.post(`/api/chats/${id}/members`, { data: { user_id: ben.id } })

  const { page } = ben
  await page.evaluate(() => vesk.app.refreshChats())
  await openChat(page, id)
  await page.locator('#chInfo').click()
  await expect(profile(page)).toContainText('۲ عضو · خصوصی')
  await expect(profile(page), 'only managers hand out the link').not.toContainText('لینک')
  await expect(button(page, 'تنظیمات و مجوزها')).toHaveCount(0)
  await button(page, /سازنده/).click()
  await expect(profile(page).getByRole('heading', { name: 'پروفایل' })).toBeVisible()
  await expect(button(page, 'جستجو'), 'there is no chat with them yet').toHaveCount(0)

  await button(page, 'پیام').click()
  await expect(profile(page)).toHaveCount(0)
  await expect(page.locator('#chatView #msgInput')).toBeVisible()
  expect(await page.evaluate(() => vesk.S.activeChat?.peer_id)).toBe(ann.id)

  await page.context().setOffline(true)
  await page.evaluate(chat => vesk.app.openChatProfile(chat), id)
  await expect(profile(page)).toContainText('هر جمعه')
  await expect(profile(page)).toContainText('آخرین به‌روزرسانی')
  await page.evaluate(() => vesk.app.openUserProfile(999_999))
  await toast(page, 'نمایه در دسترس نیست')
  await expect(profile(page)).toHaveCount(0)
})

test('a long name without a space stays on a narrow screen', async ({ browser, server }) => {
  const { page } = await reader(browser, server, { viewport: { width: 360, height: 640 } })
  const name = 'محمدرضاعبدالرحمن'.repeat(4)
  await page.evaluate(display_name => {
    vesk.S.me!.display_name = display_name
    vesk.app.switchTab('settings')
  }, name)
  const whole = async (holder: string): Promise<void> => {
    const words = page.locator(`${holder} bdi`, { hasText: name })
    await expect(words).toBeVisible()
    const [left, right] = await words.evaluate(element => {
      const range = document.createRange()
      range.selectNodeContents(element)
      const place = range.getBoundingClientRect()
      return [place.left, place.right]
    })
    expect(left).toBeGreaterThanOrEqual(0)
    expect(right).toBeLessThanOrEqual(360)
  }
  await whole('.profile-card')
  await page.getByRole('button', { name: 'اشتراکِ QR' }).click()
  await whole('.sheet')
})
