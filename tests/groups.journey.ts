/*
 * Plays out group and channel life in real browsers, several people at once against one server,
 * and checks what each of them sees. `reader` brings in people who are signed in, and `makes` puts
 * them into one chat and leaves it open on their screens. Steps that need no screen go through
 * `page.request`, which shares the page's cookies and so acts as that person. A tap doesn't wait
 * for the server, so what depends on its outcome first waits for something visible, or polls.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './helpers/journey'
import { reader } from './helpers/people'

declare const vesk: {
  app: {
    sendFile(file: File, extra: { text: string }): Promise<void>
    openChat(id: number): Promise<void>
    openChatProfile(id: number): unknown
    refreshChats(): Promise<void>
  }
}

type Person = Awaited<ReturnType<typeof reader>>

/** A group or channel with its members, on everybody's screen. */
async function makes(
  owner: Person,
  members: Person[],
  type: 'group' | 'channel' = 'group',
): Promise<{ id: number; invite_code: string }> {
  const { chat } = (await (await owner.page.request.post('/api/chats', { data: { type, title: 'کوه' } })).json()) as {
    chat: { id: number; invite_code: string }
  }
  for (const { id } of members)
    await owner.page.request.post(`/api/chats/${chat.id}/members`, { data: { user_id: id } })
  // The requests above went past the pages, so each page fetches its chat list first and then
  // opens the chat, which the tests expect to find on screen.
  for (const { page } of [owner, ...members])
    await page.evaluate(async id => {
      await vesk.app.refreshChats()
      await vesk.app.openChat(id)
    }, chat.id)
  return chat
}

/**
 * Starts from an open chat. The profile stays open beneath the sheet, so once the sheet alone has
 * closed, its button can be tapped again directly.
 */
const openSettings = async (page: Page): Promise<void> => {
  await page.locator('#chInfo').click()
  await page.getByRole('button', { name: 'تنظیمات و مجوزها' }).click()
}
const write = async (page: Page, words: string): Promise<void> => {
  await page.locator('#msgInput').fill(words)
  await page.locator('#sendBtn').click()
}

test("slow mode holds a member's second text in this chat only, and the sheet remembers what was saved", async ({
  browser,
  server,
}) => {
  const [owner, member] = await Promise.all([reader(browser, server), reader(browser, server)])
  await makes(owner, [member])
  await openSettings(owner.page)
  await owner.page.getByRole('radio', { name: '۱۰ ثانیه' }).click()
  await owner.page.getByRole('button', { name: 'ذخیره', exact: true }).dblclick()
  await expect(owner.page.locator('.sheet')).toHaveCount(0)
  await owner.page.getByRole('button', { name: 'تنظیمات و مجوزها' }).click()
  await expect(owner.page.getByRole('radio', { name: '۱۰ ثانیه' })).toBeChecked()

  await write(member.page, 'یکی')
  // An id that starts with a minus doesn't count: `-3` is passed over, `57` matches. The second
  // text goes out only after this, so that slow mode has a first one to measure from.
  await expect(member.page.locator('.msg.me[data-id]:not([data-id^="-"]) .text', { hasText: 'یکی' })).toBeVisible()
  await write(member.page, 'دومی')
  await expect(member.page.locator('.toast')).toContainText('حالت آهسته')
  // Elsewhere nothing waits.
  const saved = (await (
    await member.page.request.post('/api/chats/private', { data: { user_id: member.id } })
  ).json()) as { chat: { id: number } }
  await member.page.evaluate(async id => {
    await vesk.app.refreshChats()
    await vesk.app.openChat(id)
  }, saved.chat.id)
  await write(member.page, 'یادداشت')
  const arrived = async (chat: number): Promise<number> => {
    const answer = (await (await member.page.request.get(`/api/chats/${chat}/messages`)).json()) as {
      messages: { type: string }[]
    }
    return answer.messages.filter(({ type }) => type === 'text').length
  }
  await expect.poll(() => arrived(saved.chat.id)).toBe(1)
  // One for the sheet that was reopened above, one for the profile beneath it. Then the chat is in
  // view, where the second text must turn up without anybody sending it again.
  await owner.page.keyboard.press('Escape')
  await owner.page.keyboard.press('Escape')
  await expect(owner.page.locator('.msg .text', { hasText: 'دومی' })).toBeVisible()
})

test('managers decide who writes, who comes in and who goes; a member finds none of their tools', async ({
  browser,
  server,
  request,
}) => {
  const [owner, member, stranger] = await Promise.all([
    reader(browser, server),
    reader(browser, server),
    reader(browser, server),
  ])
  const { id, invite_code } = await makes(owner, [member])

  await member.page.locator('#chInfo').click()
  // Waiting for the two rows, owner and member, comes first: on a profile that isn't drawn yet,
  // the count of 0 below would hold at once and prove nothing.
  await expect(member.page.locator('.pf-members .row')).toHaveCount(2)
  await expect(
    member.page.getByRole('button', { name: /تنظیمات و مجوزها|درخواست‌های عضویت|آمار|افزودن|حذف گروه|ویرایش/ }),
  ).toHaveCount(0)
  await member.page.keyboard.press('Escape')

  await openSettings(owner.page)
  await owner.page.getByText('اعضا بتوانند پیام بفرستند').click()
  // What another manager, or another device, sets meanwhile stays.
  await owner.page.request.patch(`/api/chats/${id}/settings`, { data: { members_can_media: false } })
  await owner.page.getByRole('switch', { name: /عضویت با تأیید مدیر/ }).click()
  await owner.page.getByRole('button', { name: 'ذخیره', exact: true }).click()
  // The member's page learns of the change without a reload. This also shows that the save has
  // reached the server, so the request below reads the new settings.
  await expect(member.page.getByText('فقط مدیرانِ گروه می‌توانند پیام بفرستند')).toBeVisible()
  // Two of these values come from the sheet, `members_can_media` from the request sent while it
  // was open. A save that wrote back the sheet's older state would overwrite it.
  expect(await (await owner.page.request.get(`/api/chats/${id}`)).json()).toMatchObject({
    chat: { members_can_post: false, members_can_media: false, join_mode: 'request' },
  })

  // The answer to the "yes" gets lost: the group shows that it has counted.
  await stranger.page.request.post(`/api/invite/${invite_code}/join`)
  // Bound to the one path that answers this stranger's request, and set before the tap. It stays
  // until the toast has shown how the tap ended.
  await request.post('/_control/mishaps', { data: { path: `/api/chats/${id}/requests/${stranger.id}`, kind: 'mute' } })
  await owner.page.getByRole('button', { name: 'درخواست‌های عضویت' }).click()
  await expect(owner.page.locator('.sheet h2')).toHaveText('درخواست‌های عضویت (۱)')
  await owner.page.getByRole('button', { name: 'پذیرش' }).dblclick()
  await expect(owner.page.locator('.toast')).toContainText('پذیرفته شد')
  await request.delete('/_control/mishaps')
  await expect(owner.page.locator('.sheet')).toHaveCount(0)
  await expect(owner.page.locator('.pf-members .row')).toHaveCount(3)

  // A locator looks the row up anew at each use, so it outlasts the redrawing after the promotion
  // and can also tell that the row is gone.
  const row = owner.page.locator(`.pf-members [data-member="${member.id}"]`)
  await row.click()
  await owner.page.getByRole('menuitem', { name: 'ارتقا به ادمین' }).click()
  await expect(row).toContainText('ادمین')
  // With the profile open over the chat, the removal has two screens to close on the member's
  // side.
  await member.page.locator('#chInfo').click()
  await row.click()
  await owner.page.getByRole('menuitem', { name: 'اخراج از گفتگو' }).click()
  await expect(row).toHaveCount(0)
  await expect(member.page.locator('#chatView.open, .profile-screen')).toHaveCount(0)
  expect((await member.page.request.post(`/api/invite/${invite_code}/join`)).status()).toBe(403)

  await owner.page.getByRole('button', { name: 'حذف گروه' }).click()
  // `exact` matters: by default a name matches as a part, and the button «حذف گروه» tapped just
  // before contains this word as well.
  await owner.page.getByRole('button', { name: 'حذف', exact: true }).click()
  await expect(owner.page.locator('.profile-screen')).toHaveCount(0)
  // The stranger was accepted above, so this 404 shows that the group is gone for a member too.
  expect((await stranger.page.request.get(`/api/chats/${id}`)).status()).toBe(404)
})

test('whoever is made a manager writes as soon as they open the channel @plain', async ({ browser, server }) => {
  const [owner, member] = await Promise.all([reader(browser, server), reader(browser, server)])
  const { id } = await makes(owner, [member], 'channel')
  await expect(member.page.locator('#msgInput')).toHaveCount(0)
  // The role changes while the channel is closed here. Nothing refreshes the list, so the tap on
  // its row must be enough to bring the input field, which `write` waits for.
  await member.page.locator('#chBack').click()
  await owner.page.request.patch(`/api/chats/${id}/members/${member.id}`, { data: { role: 'admin' } })
  await member.page.locator(`[data-chat="${id}"]`).click()
  await write(member.page, 'سلام به همه')
  await expect(owner.page.locator('.msg .text', { hasText: 'سلام به همه' })).toBeVisible()
})

test('a stranger with an invite link signs up and is in the group one tap later @plain', async ({
  browser,
  server,
}) => {
  const owner = await reader(browser, server)
  const { invite_code } = await makes(owner, [])
  const context = await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })
  const page = await context.newPage()
  await page.goto(`/#join=${invite_code}`)
  await expect(page.locator('.toast')).toContainText('لینک دعوت نگه داشته شد')
  await page.locator('[data-tab="chat"]').click()
  await page.getByRole('button', { name: /^ثبت‌نام/ }).click()
  await page.getByLabel('نام نمایشی').fill('مهمان')
  await page.getByLabel('نام کاربری').fill(`guest_${Date.now().toString(36)}`)
  await page.locator('#a3_pass').fill('a long password 7')
  // The last seven digits of the clock keep the numbers apart: 1700000001234 gives 9120001234.
  await page.locator('#a3_phone').fill(`912${String(Date.now()).slice(-7)}`)
  await page.locator('#a3_terms').check()
  await page.getByRole('button', { name: 'ساختِ حساب' }).click()
  await page.getByRole('button', { name: 'عضویت در گروه' }).click()
  await expect(page.locator('#chInfo')).toContainText('کوه')
  await expect(page.locator('#msgInput')).toBeVisible()
})

test('in a group a picture says whose it is', async ({ browser, server }) => {
  const [owner, member] = await Promise.all([reader(browser, server), reader(browser, server)])
  await makes(owner, [member])
  await member.page.evaluate(async () => {
    // `toBlob` answers by callback and, when no type is given, with a PNG, which fits the file's
    // name and type below.
    const photo = await new Promise<Blob | null>(resolve => {
      Object.assign(document.createElement('canvas'), { width: 400, height: 300 }).toBlob(resolve)
    })
    await vesk.app.sendFile(new File([photo!], 'a.png', { type: 'image/png' }), { text: 'قله' })
  })
  // Without a width of its own a button counts as hidden.
  await expect(owner.page.locator('.pictured', { hasText: 'قله' }).locator('.sender')).toBeVisible()
})
