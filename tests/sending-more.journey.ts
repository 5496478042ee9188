/*
 * Drives the sending features through real pages: stickers, GIFs, polls, scheduled and vanishing
 * texts, places and contacts. Each test signs up fresh readers, acts by clicks in one page and
 * checks the result in the pages of the others, so a pass means the message made the whole trip.
 * Lost answers and passing time are arranged through the server's control addresses, not in the
 * browser. Most counts build on the one greeting that the shared opening step leaves in a chat.
 */
import type { Browser, Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'
import type { OwnServer } from './helpers/server'

/**
 * Lives in the page, not in the test process: only functions handed to evaluate or waitForFunction
 * may touch it.
 */
declare const vesk: { app: App; S: typeof S; enterChatArea(): void }

type Reader = Awaited<ReturnType<typeof reader>>

const field = (page: Page) => page.locator('#msgInput')
const thread = (page: Page) => page.locator('#messages .msg')
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/**
 * Refreshes the list before looking for the row, because several chats here are made by direct
 * requests the page has not seen. Returns once the chat's head is visible, so a caller can type or
 * attach at once.
 */
async function open(page: Page, chat: number): Promise<void> {
  await page.evaluate(() => vesk.app.refreshChats())
  await page.locator(`[data-chat="${chat}"]`).click()
  await expect(page.locator('#chatView.open #chatHead')).toBeVisible()
}

/** Two with a chat open on both sides; who has never been written to doesn't see it in the list. */
async function talking(browser: Browser, server: OwnServer): Promise<[Reader, Reader, number]> {
  const [ann, ben] = await Promise.all([reader(browser, server), reader(browser, server)])
  const chat = await chatOf(ann, ben)
  // The greeting goes through the app's own call because no chat is open yet and there is no
  // composer to type in.
  await ann.page.evaluate(
    id =>
      vesk.app.e2eeSendText(
        vesk.S.chats.find(one => one.id === id)!,
        'سلام',
      ),
    chat,
  )
  // Only ann's list is refreshed. The other click waits until the row turns up by itself, which it
  // does once the greeting has arrived.
  await Promise.all([open(ann.page, chat), ben.page.locator(`[data-chat="${chat}"]`).click()])
  // Both threads must hold exactly one message before a test goes on; later counts start from this
  // one.
  for (const { page } of [ann, ben]) await expect(thread(page)).toHaveCount(1)
  return [ann, ben, chat]
}

async function attach(page: Page, tile: string): Promise<void> {
  await button(page, 'پیوست').click()
  // A double tap's second half is dropped while the sheet rises.
  await page.waitForTimeout(300)
  await page.locator('.attach button', { hasText: tile }).click()
  // The tile may raise a sheet of its own, so the same pause is needed before the caller taps in
  // it.
  await page.waitForTimeout(300)
}

/**
 * Arranges for `times` matching calls to go wrong. It must be awaited before the click it is meant
 * for, or that call may slip through unharmed.
 */
const mishap = (page: Page, data: object) => page.request.post('/_control/mishaps', { data })
/**
 * Moves the server's clock, so nobody waits for real. 3700 seconds is an hour and 100 seconds; the
 * scheduling tests keep the time their sheet proposes and rely on it falling inside that span.
 */
const forward = (page: Page, seconds: number) => page.request.post('/_control/clock', { data: { ms: seconds * 1000 } })

test('a sticker is picked, and who gets it finds its pack, keeps it and answers from it', async ({
  browser,
  server,
}) => {
  const [ann, ben] = await talking(browser, server)
  await button(ann.page, 'ایموجی و استیکر').click()
  await ann.page.getByRole('tab', { name: 'استیکر' }).click()
  await ann.page.locator('[data-section="p1"] .st').first().click()
  await expect(thread(ben.page).locator('.sticker-picture')).toHaveCount(1)
  // A first pick must not bring up a section of recent ones while the panel stays open.
  await expect(ann.page.locator('[data-section="recent"]')).toHaveCount(0)
  await ann.page.locator('[data-pack="2"][data-on]').click()
  await expect(ann.page.locator('[data-section="p2"]')).toBeVisible()
  await ann.page.locator('[data-section="p2"] .st').first().click()
  await ann.page.getByRole('tab', { name: 'گیف' }).click()
  await ann.page.locator('.gif').first().click()
  // Four: the greeting, a sticker from each of two packs, and the GIF.
  await expect(thread(ben.page)).toHaveCount(4)
  await ann.page.getByRole('tab', { name: 'استیکر' }).click()
  await button(ann.page, 'مدیریتِ پک‌ها').click()
  // Moving the first pack down makes the second one first, so its title has to head the rows.
  await button(ann.page, 'پایین').first().click()
  await expect(ann.page.locator('.pack-rows .row-title').first()).toHaveText('چایخانه')

  // Index 1 is the second sticker received, the one from pack 2, so the sheet must bear that
  // pack's name.
  await ben.page.locator('.sticker-picture').nth(1).click()
  await expect(ben.page.getByRole('heading', { name: 'چایخانه' })).toBeVisible()
  await button(ben.page, '⭐ ذخیره در «استیکرهای من»').click()
  await expect(button(ben.page, '✓ در «استیکرهای من» هست')).toBeDisabled()
  // Sends from the pack's sheet itself, without the panel; it is the fifth message for ann.
  await ben.page.locator('.pack-grid .st').nth(2).click()
  await expect(thread(ann.page)).toHaveCount(5)
  await button(ben.page, 'ایموجی و استیکر').click()
  await ben.page.getByRole('tab', { name: 'استیکر' }).click()
  // One, not two: the sticker that was saved is kept, the one merely sent from the grid is not.
  await expect(ben.page.locator('[data-section="mine"] .st')).toHaveCount(1)
})

test('a film put aside as a GIF moves in the panel, in the chat and in the viewer', async ({ browser, server }) => {
  const [ann, ben] = await talking(browser, server)
  await button(ann.page, 'ایموجی و استیکر').click()
  await ann.page.getByRole('tab', { name: 'گیف' }).click()
  // Listening starts before the click and is awaited after it; otherwise the chooser could open
  // before anyone listens.
  const choosing = ann.page.waitForEvent('filechooser')
  await ann.page.getByRole('button', { name: 'افزودن به «گیف‌های من»' }).click()
  await (await choosing).setFiles('server/world/demo-clip.webm')
  // Passes when the video under `place` behaves like a GIF: silent, looping, without controls. A
  // position beyond 0.3 seconds shows that it really advances, as a film can count as not paused
  // while still stuck at its start.
  const moves = (page: Page, place: string) =>
    expect
      .poll(() =>
        page
          .locator(`${place} video`)
          .evaluate(
            (film: HTMLVideoElement) =>
              film.muted && film.loop && !film.controls && !film.paused && film.currentTime > 0.3,
          ),
      )
      .toBe(true)
  await moves(ann.page, '.gif')
  // Other tiles may hold no video, so the film just added is found by its video element.
  await ann.page.locator('.gif', { has: ann.page.locator('video') }).click()
  for (const { page } of [ann, ben]) await moves(page, '#messages .media[data-media]')
  await ben.page.locator('.media-open').click()
  await moves(ben.page, '#lightbox')
})

test('a poll of three counts each of them once, through double taps and lost answers @plain', async ({
  browser,
  server,
}) => {
  const people = [await reader(browser, server), await reader(browser, server), await reader(browser, server)]
  const [ann, ben, cem] = people as [Reader, Reader, Reader]
  const answer = await ann.page.request.post('/api/chats', {
    data: { type: 'group', title: 'کوه', description: '', is_public: false },
  })
  const {
    chat: { id },
  } = (await answer.json()) as { chat: { id: number } }
  // The group is not public, so ann adds the others one by one before anybody opens it.
  for (const { id: user_id } of [ben, cem])
    expect((await ann.page.request.post(`/api/chats/${id}/members`, { data: { user_id } })).ok()).toBe(true)
  for (const { page } of people) await open(page, id)

  await attach(ann.page, 'نظرسنجی')
  await ann.page.getByLabel('سؤال').fill('جمعه کجا بریم؟')
  await ann.page.getByLabel('گزینه ۱').fill('توچال')
  await ann.page.getByLabel('گزینه ۲').fill('دربند')
  // Two chances for a duplicate at once: the answer to the first send is withheld, and the button
  // is tapped twice. Still one poll may appear on each page, and the sheet has to close.
  await mishap(ann.page, { path: 'message:send', kind: 'mute', times: 1 })
  await button(ann.page, 'ارسال نظرسنجی').dblclick()
  for (const { page } of people) await expect(page.locator('.poll')).toHaveCount(1)
  await expect(ann.page.locator('.sheet')).toHaveCount(0)

  const option = (page: Page, name: string) => page.locator('.poll-option', { hasText: name })
  // A second tap on the same option must neither count twice nor take the vote back; ann's page
  // has to show one.
  await option(ben.page, 'دربند').dblclick()
  // Ann's page merely carries the order to the server; the next option clicked is cem's.
  await mishap(ann.page, { path: 'poll:vote', kind: 'lose', times: 1 })
  await expect(option(ann.page, 'دربند')).toContainText('۱')
  await option(cem.page, 'توچال').click()
  await option(ann.page, 'دربند').click()
  // Ben and ann chose one option and cem the other, so every page must show three voters, split
  // two and one.
  for (const { page } of people) {
    await expect(page.locator('.poll small')).toHaveText('۳ رأی‌دهنده')
    await expect(option(page, 'دربند')).toContainText('۲')
    await expect(option(page, 'توچال')).toContainText('۱')
  }
})

test('a scheduled text goes once, though its first answer got lost and its writer has left; one that vanishes does so everywhere @plain', async ({
  browser,
  server,
}) => {
  const [ann, ben, chat] = await talking(browser, server)
  await field(ann.page).fill('تولدت مبارک')
  await attach(ann.page, 'زمان‌بندی')
  await mishap(ann.page, { path: `/api/chats/${chat}/scheduled`, method: 'POST', kind: 'mute', times: 1 })
  // Some browsers ask again by themselves.
  await expect(async () => {
    if (await ann.page.locator('.sheet-go').isVisible()) await ann.page.locator('.sheet-go').click()
    await expect(ann.page.locator('.sheet')).toHaveCount(0, { timeout: 3000 })
  }).toPass()
  await expect(ann.page.locator('#schedBar')).toContainText('۱ پیام')
  await expect(field(ann.page)).toHaveValue('')
  await ann.page.locator('#schedBar').click()
  await expect(ann.page.locator('.sched-rows')).toContainText('تولدت مبارک')
  await ann.page.waitForTimeout(300)
  // With the writer's page closed, nothing on her side can send the text when its time comes. The
  // clock is therefore moved from ben's page.
  await ann.page.close()
  await forward(ben.page, 3700)
  // A list of patterns fixes number and order too, so a text delivered twice would fail here.
  await expect(thread(ben.page)).toHaveText([/سلام/, /تولدت مبارک/])

  // Two new pages in ann's context share her session and storage, so both open as her.
  const [phone, tablet] = [await ann.context.newPage(), await ann.context.newPage()]
  for (const page of [phone, tablet]) {
    await page.goto('/')
    // The vanishing text has to appear and go without a reload, so keys and socket must be ready
    // first.
    await page.waitForFunction(() => vesk.S.e2eeReady && vesk.S.socket?.connected)
    await page.evaluate(() => vesk.enterChatArea())
    await open(page, chat)
    await expect(thread(page)).toHaveCount(2)
    await expect(page.locator('#schedBar')).toHaveCount(0)
  }
  await attach(phone, 'خودسوز')
  await phone.getByLabel('متن پیام').fill('کدِ در ۴۴۱۲ است')
  await phone.getByRole('radio', { name: '۱ دقیقه' }).click()
  await phone.locator('.sheet-go').click()
  for (const page of [phone, tablet, ben.page]) await expect(thread(page)).toHaveCount(3)
  // One second more than the minute chosen; the thread then falls from three to two on all three
  // pages.
  await forward(phone, 61)
  for (const page of [phone, tablet, ben.page]) await expect(thread(page)).toHaveCount(2)
})

test('who joins a group after a text was scheduled reads it; what can’t go at its time comes back to its writer', async ({
  browser,
  server,
}) => {
  const [ann, ben] = await Promise.all([reader(browser, server), reader(browser, server)])
  const post = (path: string, data: object) => ann.page.request.post(`/api${path}`, { data })
  const {
    chat: { id },
  } = (await (await post('/chats', { type: 'group', title: 'کوه' })).json()) as { chat: { id: number } }
  await open(ann.page, id)
  // Expects exactly one waiting text after each call, so the second call also relies on the first
  // text having left the bar.
  const schedule = async (words: string): Promise<void> => {
    await field(ann.page).fill(words)
    await attach(ann.page, 'زمان‌بندی')
    await ann.page.locator('.sheet-go').click()
    await expect(ann.page.locator('#schedBar')).toContainText('۱ پیام')
  }
  await schedule('ساعتِ هفت، دربند')
  await post(`/chats/${id}/members`, { user_id: ben.id })
  await open(ben.page, id)
  await forward(ann.page, 3700)
  await expect(thread(ben.page)).toContainText('ساعتِ هفت، دربند')

  await schedule('برگشت با من')
  // The writer leaves before the hour is up, so the group can no longer take her text; it must
  // turn up among her saved messages.
  await post(`/chats/${id}/leave`, {})
  await forward(ann.page, 3700)
  await expect(ann.page.locator('.toast')).toContainText('متنش در «پیام‌های ذخیره‌شده» است')
  const saved = ann.page.locator('.chat-row, [data-chat]', { hasText: 'پیام‌های ذخیره‌شده' })
  await expect(saved).toContainText('برگشت با من')
})

test('a place and a person are passed on', async ({ browser, server }) => {
  const ann = await reader(browser, server, {
    permissions: ['notifications', 'geolocation'],
    geolocation: { latitude: 35.7, longitude: 51.4 },
  })
  const ben = await reader(browser, server)
  const chat = await chatOf(ann, ben)
  await open(ann.page, chat)
  await attach(ann.page, 'موقعیت')
  await expect(thread(ann.page)).toContainText('35.7, 51.4')
  // Opening the sheet and leaving it with Escape must send nothing; the two entries expected at
  // the end confirm it.
  await button(ann.page, 'پیوست').click()
  await ann.page.keyboard.press('Escape')
  await attach(ann.page, 'مخاطب')
  await expect(ann.page.locator('.toast')).toContainText('هیچ‌کدام از مخاطبینت هنوز در Vesk نیست')

  // The number comes from ben's own account, so the contact added next matches somebody who is
  // registered.
  const { me } = (await (await ben.page.request.get('/api/config')).json()) as { me: { phone: string } }
  expect((await ann.page.request.post('/api/contacts', { data: { name: 'بهار', phone: me.phone } })).ok()).toBe(true)
  await attach(ann.page, 'مخاطب')
  await ann.page.locator('.sheet button', { hasText: 'بهار' }).click()
  await open(ben.page, chat)
  await expect(thread(ben.page)).toContainText(['35.7, 51.4', 'بهار'])
})
