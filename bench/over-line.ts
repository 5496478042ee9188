// What people pay for by volume, and wait for on a thin line: measured between a browser and a server of its own.
import { generateKeyPairSync } from 'node:crypto'
import { chromium, type Browser, type Page } from '@playwright/test'
import { io } from 'socket.io-client'
import { buildPage } from '../scripts/build'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { CHROMIUM } from '../tests/helpers/chromium'
import { narrowLine, type NarrowLine } from '../tests/helpers/narrow-line'
import { buyPlan, chatOf, reader, ready, register, signUp } from '../tests/helpers/people'
import { OwnServer } from '../tests/helpers/server'
import { installApp } from '../tests/helpers/worker'

declare const vesk: { app: App; S: typeof S }

const QUICK_KBPS = 1_000_000
/** What follows a start has come by then. */
const ALL_MS = 10_000

async function overLine(
  out: string,
  kbps: number,
  measure: (world: { browser: Browser; server: OwnServer; line: NarrowLine }) => Promise<number>,
): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  const line = await narrowLine(server.port, kbps, 0)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    return await measure({ browser, server, line })
  } finally {
    line.close()
    await browser.close()
    await server.end()
  }
}

/** With a `writer` each has a message, as chats do: sealed words can't be compressed. */
async function makeGroups(page: Page, count: number, writer?: number): Promise<void> {
  for (let made = 0; made < count; made++) {
    const answer = await page.request.post('/api/chats', { data: { type: 'group', title: `گروهِ شمارهٔ ${made}` } })
    const { chat } = (await answer.json()) as { chat: { id: number } }
    if (writer) await page.request.post('/_control/fill', { data: { chat_id: chat.id, user_id: writer, count: 1 } })
  }
}

/** What a short talk costs somebody with many chats: all that goes over their line, in kB. */
export const talkCost = (out: string): Promise<number> =>
  overLine(out, QUICK_KBPS, async ({ browser, server, line }) => {
    const [one, other] = [await reader(browser, server, { baseURL: line.address }), await reader(browser, server)]
    // An open page would follow them all.
    await one.page.goto('about:blank')
    await makeGroups(one.page, 1000)
    await one.page.goto('/')
    await ready(one.page)
    await chatOf(one, other)
    const chat = await chatOf(other, one)
    for (const { page } of [one, other]) await page.evaluate(id => vesk.app.openChat(id), chat)
    await one.page.waitForTimeout(ALL_MS)
    const before = line.bytes()
    for (let said = 0; said < 15; said++) {
      const [from, to] = said % 2 ? [other, one] : [one, other]
      await from.page.locator('#msgInput').pressSequentially(`حرفِ ${said}`, { delay: 50 })
      await from.page.keyboard.press('Enter')
      await to.page.locator('.msg', { hasText: `حرفِ ${said}` }).waitFor()
      await to.page.waitForTimeout(1000)
    }
    return (line.bytes() - before) / 1000
  })

/** How often the list of chats comes after a break of the link, while somebody goes on talking. */
export const listsAfterBreak = (out: string): Promise<number> =>
  overLine(out, 256, async ({ browser, server, line }) => {
    const [one, other] = [await reader(browser, server, { baseURL: line.address }), await reader(browser, server)]
    await one.page.goto('about:blank')
    await makeGroups(one.page, 300)
    await one.page.goto('/')
    await ready(one.page)
    const chat = await chatOf(other, one)
    await other.page.evaluate(id => vesk.app.openChat(id), chat)
    await one.page.waitForTimeout(ALL_MS)
    let lists = 0
    one.page.on('request', request => {
      if (request.url().endsWith('/api/chats')) lists++
    })
    await other.page.request.post('/_control/cut', { data: { user_id: one.id } })
    for (let said = 0; said < 24; said++) {
      await other.page.locator('#msgInput').fill(`حرفِ ${said}`)
      await other.page.keyboard.press('Enter')
      await other.page.waitForTimeout(500)
    }
    await one.page.waitForTimeout(ALL_MS)
    return lists
  })

/** An opening of the app for a customer with 100 chats: half of them with friends, who were all online meanwhile, and one has written. All that goes over the line, in kB. */
export const openingCost = (out: string): Promise<number> =>
  overLine(out, QUICK_KBPS, async ({ browser, server, line }) => {
    await fetch(`${server.address}/_control/settings`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ signup_bonus: 1_000_000 }),
    })
    const context = await browser.newContext({ baseURL: line.address, permissions: ['notifications'] })
    const page = await context.newPage()
    await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
    await installApp(page)
    await register(page, 'customer_1')
    await page.waitForTimeout(ALL_MS)
    await buyPlan(page)
    const me = await page.evaluate(() => vesk.S.me!.id)
    await page.goto('about:blank')
    await makeGroups(page, 50, me)
    const others = await browser.newContext({ baseURL: server.address })
    const friends: { id: number; token: string; chat: number }[] = []
    const write = ({ id, chat }: (typeof friends)[number]): Promise<unknown> =>
      page.request.post('/_control/fill', { data: { chat_id: chat, user_id: id, count: 1 } })
    for (let known = 0; known < 50; known++) {
      const { id, token } = await signUp(others)
      const { publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
      const pub = publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
      await others.request.post('/api/e2ee/keys', { data: { pub } })
      const answer = await page.request.post('/api/chats/private', { data: { user_id: id } })
      friends.push({ id, token, chat: ((await answer.json()) as { chat: { id: number } }).chat.id })
      await write(friends[known]!)
    }
    const { accounts } = (await (await page.request.get('/_control/records')).json()) as {
      accounts: { people: Record<string, { phone: string }> }
    }
    const contacts = Array.from({ length: 200 }, (_, at) => ({
      name: `مخاطبِ ${at}`,
      phone: accounts.people[friends[at]?.id ?? 0]?.phone ?? `0935${1_000_000 + at}`,
    }))
    await page.request.post('/api/contacts/sync', { data: { contacts } })
    let before = 0
    // The first one learns of the chats, the second one of what the first has read.
    for (let opened = 0; opened < 3; opened++) {
      await page.goto('about:blank')
      for (const { token } of friends) {
        const link = io(server.address, { auth: { token }, transports: ['websocket'], forceNew: true })
        await new Promise(resolve => {
          link.on('connect', () => resolve(link.disconnect()))
        })
      }
      await write(friends[opened]!)
      before = line.bytes()
      await page.goto('/')
      await ready(page)
      await page.waitForTimeout(ALL_MS)
    }
    return (line.bytes() - before) / 1000
  })
