/*
 * Changes between accounts in one browser and checks what must stay apart or survive: keys,
 * drafts, waiting messages, an upload under way and the stored logins. change leads to the sign-in
 * screen, signIn fills it, and signedInAs waits until the page runs under that name with its
 * encryption ready. Signing in to another account reloads the page, so journeys start waiting for
 * the load before they sign in and check the name again after it. The last journey stays with one
 * account and follows its new photo and name to another user.
 */
import type { BrowserContext, Page } from '@playwright/test'
import { expect, test } from './helpers/journey'
import { chatOf, PASSWORD as OWN_PASSWORD, reader } from './helpers/people'

declare const vesk: {
  app: { closeChat(): void; openChat(id: number): Promise<void> }
  S: { me: { id: number; username: string }; e2eeReady?: boolean; socket: { disconnect(): void } }
  enterShopArea(): void
  enterChatArea(): void
}

const PASSWORD = 'vesk-demo'

/**
 * The typeof check covers the moments after a navigation when the page's script hasn't run yet.
 * Waiting for e2eeReady as well keeps later steps from sending before the keys are there.
 */
const signedInAs = (page: Page, username: string): Promise<unknown> =>
  page.waitForFunction(name => typeof vesk === 'object' && vesk.S.me?.username === name && vesk.S.e2eeReady, username)

async function signIn(page: Page, username: string, password = PASSWORD): Promise<void> {
  await page.getByLabel('نام کاربری').fill(username)
  await page.getByLabel('رمز عبور', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await signedInAs(page, username)
}
const openAccounts = async (page: Page): Promise<void> => {
  await page.locator('.home-bar .person').click()
  await expect(page.getByRole('heading', { name: 'حساب‌های من' })).toBeVisible()
}

/** As far as the sign-in screen. */
async function change(page: Page): Promise<void> {
  // The button to the accounts sits in the home bar, so an open chat area has to be left first.
  await page.evaluate(() => vesk.enterShopArea())
  await openAccounts(page)
  await page.getByRole('button', { name: 'افزودن حساب دیگر' }).click()
}

test('two accounts in one browser: the second asks only for its password, and each keeps its key and its drafts', async ({
  page,
}) => {
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await page.goto('/')
  await page.locator('.home-bar .person').click()
  await page.getByRole('tab', { name: 'ورود' }).click()
  await signIn(page, 'sara')
  const sara = await page.evaluate(() => vesk.S.me.id)
  // The key carries the user's id, so this draft belongs to sara alone. It is written directly and
  // has to outlast the time in which reza is signed in.
  await page.evaluate(id => localStorage.setItem(`draft:${id}:3`, 'فقط سارا'), sara)

  await openAccounts(page)
  await page.getByRole('button', { name: 'افزودن حساب دیگر' }).click()
  await signIn(page, 'reza')
  await openAccounts(page)
  await expect(page.locator('[aria-current="true"]')).toContainText('@reza')
  const keys = await page.evaluate(() =>
    Object.keys(localStorage)
      .filter(key => key.startsWith('e2ee_priv_'))
      .map(key => localStorage.getItem(key)),
  )
  // A Set drops equal values, so 2 means that the second account got a private key of its own and
  // didn't take over the first one's.
  expect(new Set(keys).size).toBe(2)

  await page.locator('[data-uid]', { hasText: '@sara' }).getByRole('button').first().click()
  await expect(page.getByLabel('نام کاربری')).toHaveValue('sara')
  // The focus is checked because the password is then typed on the keyboard without choosing a
  // field.
  await expect(page.getByLabel('رمز عبور', { exact: true })).toBeFocused()
  await page.keyboard.type(PASSWORD)
  await page.keyboard.press('Enter')
  await signedInAs(page, 'sara')
  // Another account starts the page anew right after its sign-in.
  await expect(async () =>
    expect(await page.evaluate(id => localStorage.getItem(`draft:${id}:3`), sara)).toBe('فقط سارا'),
  ).toPass()

  await openAccounts(page)
  await page.getByRole('button', { name: 'حذف از لیست' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('نفرستاده‌ای پاک می‌شود')
  await page.getByRole('button', { name: 'خروج', exact: true }).click()
  // data-uid marks the other accounts, not the one in use: with reza taken off the list none is
  // left, though sara is still signed in.
  await expect(page.locator('[data-uid]')).toHaveCount(0)
})

test('whoever changes the account hears of words that still wait; they go out once it is in use again', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const { page } = ann
  const chat = await chatOf(ann, ben)
  // Read while the page still belongs to this reader; the name is needed to sign in again at the
  // end.
  const own = await page.evaluate(() => vesk.S.me.username)
  await page.locator(`[data-chat="${chat}"]`).click()
  // Without its socket the page can't deliver, so the message shows in the chat but stays waiting.
  await page.evaluate(() => vesk.S.socket.disconnect())
  await page.locator('#msgInput').fill('من خوبم')
  await page.keyboard.press('Enter')
  await expect(page.locator('.msg')).toContainText('من خوبم')
  await page.evaluate(() => vesk.app.closeChat())
  await change(page)
  await expect(page.getByRole('alertdialog')).toContainText('۱ پیامت هنوز فرستاده نشده')
  await page.getByRole('button', { name: 'تأیید' }).click()
  // signIn can return while the old page still stands. The load is therefore awaited from before
  // it, and the name is checked once more on the new page.
  const begunAnew = page.waitForEvent('load')
  await signIn(page, 'reza')
  await begunAnew
  await signedInAs(page, 'reza')
  await change(page)
  await signIn(page, own, OWN_PASSWORD)
  // Ben opens the chat only after the sender is back, and finds the words that had waited through
  // the change of accounts.
  await ben.page.locator(`[data-chat="${chat}"]`).click()
  await expect(ben.page.locator('.msg')).toContainText('من خوبم')
})

test('a photo that is on its way while somebody else signs in goes out once its sender is back, and as theirs', async ({
  browser,
  server,
}) => {
  const ann = await reader(browser, server)
  const { page } = ann
  const own = await page.evaluate(() => vesk.S.me.username)
  // Both have their keys here.
  for (const [username, password] of [
    ['reza', PASSWORD],
    [own, OWN_PASSWORD],
  ] as const) {
    await change(page)
    const loaded = page.waitForEvent('load')
    await signIn(page, username, password)
    await loaded
    await signedInAs(page, username)
  }
  await page.evaluate(() => vesk.enterChatArea())
  // A separate context for the receiver looks at the thread through the API, whoever is signed in
  // on the page under test.
  const reza = await browser.newContext({ baseURL: server.address })
  const login = await reza.request.post('/api/login', { data: { username: 'reza', password: PASSWORD } })
  const { user } = (await login.json()) as { user: { id: number } }
  const answer = await page.request.post('/api/chats/private', { data: { user_id: user.id } })
  const { chat } = (await answer.json()) as { chat: { id: number } }
  /** Who has sent the photos that there are, and whether this reader has a key to them. */
  const sentTo = async ({ request }: BrowserContext): Promise<unknown[]> => {
    const thread = await request.get(`/api/chats/${chat.id}/messages`)
    const { messages } = (await thread.json()) as {
      messages: { type: string; sender_id: number; enc_key?: string }[]
    }
    // Messages of other types give an empty list and vanish. A text and a photo with a key, both
    // from user 7, come out as [[7, true]].
    return messages.flatMap(({ type, sender_id, enc_key }) => (type === 'image' ? [[sender_id, !!enc_key]] : []))
  }

  let arrive!: () => void
  // The executor runs at once, so arrive is set before anything can call it. The promise is the
  // gate that holds back the upload's answer.
  const signedIn = new Promise<void>(resolve => (arrive = resolve))
  const isUp = new Promise<void>(resolve => {
    void page.route('**/api/upload?*', async route => {
      // The server has the file once fetch returns, which resolves isUp. The page doesn't learn of
      // it until signedIn opens, and so the upload is still on its way when the account changes.
      const response = await route.fetch()
      resolve()
      await signedIn
      await route.fulfill({ response })
    })
  })
  await page.locator(`[data-chat="${chat.id}"]`).click()
  await page.locator('#msgInput').fill('این را ببین')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'پیوست' }).click()
  // The file chooser is awaited from before the click that opens it, or its event could be missed.
  const picker = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'گالری' }).click()
  await (await picker).setFiles('public/icons/icon-192.png')
  await page.getByRole('dialog').getByRole('button', { name: 'ارسال', exact: true }).click()
  await isUp

  await page.evaluate(() => vesk.app.closeChat())
  await change(page)
  await page.getByRole('button', { name: 'تأیید' }).click()
  // So long the old page stays under the new login.
  await page.request.post('/_control/mishaps', { data: { path: '/api/e2ee/me', kind: 'delay', ms: 3000 } })
  const begunAnew = page.waitForEvent('load')
  // Started before the sign-in and not awaited. The answer is let go as soon as the page holds
  // reza's name, which the slowed key request makes happen while the old page is still there. That
  // is when the photo could go out under the wrong login.
  void page.waitForFunction(() => vesk.S.me.username === 'reza').then(arrive)
  await signIn(page, 'reza')
  await begunAnew
  await page.request.delete('/_control/mishaps')
  await signedInAs(page, 'reza')
  // Time for a wrong sending to show up, since an empty thread right after the load would prove
  // little.
  await page.waitForTimeout(3000)
  expect(await sentTo(reza)).toEqual([])

  await change(page)
  await signIn(page, own, OWN_PASSWORD)
  // Exactly one photo, under its real sender's id and with a key for both readers. A copy sent
  // twice or by reza would change the list.
  for (const reader of [reza, ann.context]) await expect.poll(() => sentTo(reader)).toEqual([[ann.id, true]])
  await page.evaluate(id => vesk.app.openChat(id), chat.id)
  await expect(page.locator('.msg.me').getByRole('img', { name: 'عکس' })).toBeVisible()
})

test('in the Android app a switch needs no password, and without a server nothing is forgotten', async ({
  browser,
  server,
}) => {
  const context = await browser.newContext({ serviceWorkers: 'block' })
  const page = await context.newPage()
  const logins: { token: string; user: { id: number; username: string } }[] = []
  // The order counts: sara is the first entry and becomes the account in use, and her id is used
  // again for the stored keys at the end.
  for (const username of ['sara', 'reza'])
    logins.push(
      (await (
        await context.request.post(`${server.address}/api/login`, { data: { username, password: PASSWORD } })
      ).json()) as (typeof logins)[0],
    )
  await context.addInitScript(accounts => {
    // This runs on the reload after the switch too. Without the return it would put sara's token
    // back and undo the change to reza.
    if (localStorage.getItem('vesk_tok')) return
    localStorage.setItem('contacts_synced', '1')
    localStorage.setItem('vesk_tok', accounts[0]!.token)
    localStorage.setItem(
      'vesk_accounts',
      JSON.stringify(
        accounts.map(({ token, user }) => ({
          uid: user.id,
          username: user.username,
          name: user.username,
          avatar: '',
          token,
          at: 1,
        })),
      ),
    )
  }, logins)
  await page.goto(`http://shell.localhost:${server.port}/`)
  const gate = page.getByRole('dialog', { name: 'اعلان‌ها را روشن کن' }).getByRole('button')
  // The dialog about notifications may come up at an unknown moment. The handler clicks it away
  // whenever it stands in the way of an action, so no step has to expect it.
  await page.addLocatorHandler(gate, async () => {
    await gate.click()
  })
  await openAccounts(page)
  const reza = page.locator('[data-uid]', { hasText: '@reza' }).getByRole('button').first()
  // With the server gone the tap must fail with a notice and leave the account in the list, so
  // that it works again later.
  await server.down()
  await reza.click()
  await expect(page.locator('.toast')).toContainText('اتصال به سرور برقرار نشد')
  await expect(reza).toBeVisible()
  await server.up()
  const reloaded = page.waitForEvent('load')
  // A double tap has to end in an ordinary switch, with reza in use and sara still listed.
  await reza.dblclick()
  await reloaded
  await openAccounts(page)
  await expect(page.locator('[aria-current="true"]')).toContainText('@reza')
  await expect(page.locator('[data-uid]')).toContainText('@sara')

  // Whoever leaves the list leaves the phone.
  const left = (): Promise<number> =>
    page.evaluate(async uid => {
      const opening = indexedDB.open('vesk-off')
      // IndexedDB reports success in a later task, so a handler set right after open still gets
      // the event.
      await new Promise(resolve => (opening.onsuccess = resolve))
      const asked = opening.result.transaction('kv').objectStore('kv').getAllKeys()
      await new Promise(resolve => (asked.onsuccess = resolve))
      // The colon closes the id: for user 1 the prefix u1: doesn't match the keys of user 12.
      return asked.result.filter(key => String(key).startsWith(`u${uid}:`)).length
    }, logins[0]!.user.id)
  // Checked before the removal, or the 0 afterwards would also hold if nothing had ever been
  // stored.
  expect(await left()).toBeGreaterThan(0)
  await page.getByRole('button', { name: 'حذف از لیست' }).click()
  await page.getByRole('button', { name: 'خروج', exact: true }).click()
  await expect.poll(left).toBe(0)
  await context.close()
})

test('a new photo and name are saved once and reach the others', async ({ browser, server }) => {
  const one = await reader(browser, server)
  const { page } = one
  // This context has no base address, so its requests spell out the server's.
  const other = await browser.newContext()
  await other.request.post(`${server.address}/api/login`, { data: { username: 'reza', password: PASSWORD } })
  await page.goto('/')
  await page.getByRole('button', { name: 'تنظیمات' }).click()
  await page.getByRole('button', { name: 'ویرایش پروفایل' }).click()
  const pick = async (file: string | { name: string; mimeType: string; buffer: Buffer }): Promise<void> => {
    const picked = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'افزودن عکس' }).click()
    await (await picked).setFiles(file)
  }
  // Name and type both claim a picture but the bytes are plain text, so the file has to be judged
  // by its content.
  await pick({ name: 'cut.png', mimeType: 'image/png', buffer: Buffer.from('half of a picture') })
  await expect(page.locator('.toast')).toContainText('این فایل عکس نیست')
  await pick('public/icons/icon-192.png')
  await expect(page.locator('.photo-strip img')).toHaveCount(1)
  // Recording starts after the photo is picked and before the first save, so it holds the profile
  // saves of both attempts.
  const saves: string[] = []
  page.on('request', request => {
    if (request.method() === 'PATCH' && request.url().endsWith('/api/me')) saves.push(request.postData()!)
  })
  await page.getByLabel('نام نمایشی').fill('مینا')
  await page.getByLabel('نام کاربری').fill('sara')
  await page.getByRole('button', { name: 'ذخیره تغییرات' }).click()
  await expect(page.locator('.sheet .form-error')).toContainText('گرفته شده')
  await page.getByLabel('نام کاربری').fill(`@mina_${one.id}`)
  // The double click must save once. With the earlier refusal that makes two requests; a repeated
  // save would make three.
  await page.getByRole('button', { name: 'ذخیره تغییرات' }).dblclick()
  await expect(page.locator('.profile-card')).toContainText(`@mina_${one.id}`)
  await expect(page.locator('.profile-card img')).toBeVisible()
  expect(saves, 'the name that was taken, and the new one').toHaveLength(2)

  // Asked as another user and from the server, so it shows what was stored and not what the page
  // merely displays.
  const seen = (await (await other.request.get(`${server.address}/api/users/${one.id}`)).json()) as {
    user: { display_name: string; avatar: string }
  }
  expect(seen.user.display_name).toBe('مینا')
  expect(seen.user.avatar).toMatch(/^\/uploads\//)

  // Gone after one question, from the viewer too.
  await page.getByRole('button', { name: 'حساب‌های من' }).click()
  await page.getByRole('button', { name: 'تغییر عکس پروفایل' }).click()
  await page.locator('#lightbox').getByRole('button', { name: 'حذف' }).click()
  await page.getByRole('button', { name: 'تأیید' }).click()
  // The viewer closes with the deletion, and the profile card behind it must lose the picture too.
  await expect(page.locator('#lightbox')).toHaveCount(0)
  await expect(page.locator('.profile-card .avatar img')).toHaveCount(0)
})
