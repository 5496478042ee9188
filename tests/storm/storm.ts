// Three people write to each other while everything goes wrong: cuts, silence, lost answers, killed apps, reloads, a second tab.
// `npm run storm -- SEED MINUTES` plays the same for the same seed. At the end nothing may be lost, doubled, out of order or
// read unseen, all devices agree with the server, and each shows what a fresh one does.
import { chromium, type Browser, type BrowserContext, type Page } from '@playwright/test'
import { buildPage } from '../../scripts/build'
import type { Range } from '../../src/conversation/history/known'
import type { Message } from '../../src/conversation/types'
import { pause } from '../../src/core/pure/pause'
import type { App } from '../../src/core/app'
import type { S } from '../../src/core/state'
import { CHROMIUM } from '../helpers/chromium'
import { ready, register, signUp } from '../helpers/people'
import { OwnServer } from '../helpers/server'
import { installApp } from '../helpers/worker'
import { ACTIONS, Dice, fault, faults, minutes, openTab, said, seed, type Receipt, type Said, type Tab } from './deeds'
import { holdAgainstFresh } from './fresh'

declare const vesk: { app: App; S: typeof S }

const isPlain = process.env.PLAIN === '1'
/** Of these a plain server tells nobody before they load their list again. */
const UNTOLD: Record<string, string> = {
  mark: 'what somebody mutes, pins or archives stays on that device',
  rename: 'it tells of a new name only with the list, or with the next message',
}

const OUT = (process.env.OUT ||= '.dist-test')

async function misfortune(server: OwnServer, dice: Dice): Promise<void> {
  const control = (path: string, body: object = {}, method = 'POST'): Promise<unknown> =>
    fetch(`${server.address}/_control/${path}`, {
      method,
      headers: { 'Content-Type': 'application/json' },
      ...(method === 'POST' && { body: JSON.stringify(body) }),
    }).catch(() => null)
  const kind = dice.oneOf(['cut', 'cut', 'silent', 'closed', 'lose', 'mute', 'delay', 'refuse', 'restart', 'frozen'])
  const path = dice.oneOf([
    'message:send',
    'message:send',
    '/api/chats',
    '/api/e2ee',
    '/api/upload',
    'message:delete',
    '/api/',
  ])
  if (kind === 'cut') await control('cut')
  else if (kind === 'silent' || kind === 'closed') await control('dark', { how: kind })
  // Every connection seems to stand, and nothing comes through.
  else if (kind === 'frozen') await server.frozen(5000 + dice.below(30_000))
  else if (kind === 'restart') {
    await server.down()
    await server.up()
  }
  // What the server refuses stays with its writer, so only reading is refused here.
  else
    await control('mishaps', {
      path: kind === 'refuse' ? '/api/chats' : path,
      method: kind === 'refuse' ? 'GET' : undefined,
      kind,
      times: 1 + dice.below(4),
      ms: 500 + dice.below(4000),
    })
  await pause(500 + dice.below(6000))
  await control('mishaps', {}, 'DELETE')
}

async function play(browser: Browser, server: OwnServer): Promise<void> {
  const newContext = (): Promise<BrowserContext> =>
    browser.newContext({ baseURL: server.address, viewport: { width: 390, height: 844 } })
  const passerBy = await newContext()
  const guest = (await signUp(passerBy)).id
  await passerBy.close()
  const tabs: Tab[] = []
  for (const name of ['س', 'م', 'ک', 'س2']) {
    const before = tabs.find(tab => name.startsWith(tab.name))
    const username = before?.username ?? `storm_${tabs.length}`
    const tab = await openTab({
      name,
      username,
      guest,
      context: before?.context ?? (await newContext()),
      dice: new Dice(tabs.length),
    })
    await installApp(tab.page)
    if (!before) await register(tab.page, username, name)
    await ready(tab.page)
    tabs.push(tab)
  }
  const [first] = tabs
  const ids = await Promise.all(tabs.slice(1, 3).map(({ page }) => page.evaluate(() => vesk.S.me!.id)))
  for (const user_id of ids) await first!.page.request.post('/api/chats/private', { data: { user_id } })
  const group = (await (
    await first!.page.request.post('/api/chats', { data: { type: 'group', title: 'هر سه', is_public: false } })
  ).json()) as { chat: { id: number } }
  for (const user_id of ids)
    await first!.page.request.post(`/api/chats/${group.chat.id}/members`, { data: { user_id } })
  for (const { page } of tabs) await page.evaluate(() => vesk.app.refreshChats())

  const weighted = Object.entries(ACTIONS).flatMap(([name, [weight]]) =>
    isPlain && name in UNTOLD ? [] : Array.from({ length: weight }, () => name),
  )
  const end = Date.now() + Number(minutes) * 60_000
  const storms = (async () => {
    const dice = new Dice(tabs.length)
    while (Date.now() < end) {
      await misfortune(server, dice)
      await pause(dice.below(5000))
    }
  })()
  const reports = setInterval(() => void report(tabs), 60_000)
  await Promise.all(
    tabs.map(async tab => {
      while (Date.now() < end) {
        const name = tab.dice.oneOf(weighted)
        // A page that is just loading or leaving can't take part.
        await Promise.race([ACTIONS[name]![1](tab).catch(() => null), pause(8000)])
        // About as often as people do something. A machine that does little else sends no more than a message a second on such a link.
        await pause(500 + tab.dice.below(3000))
      }
    }),
  )
  await storms
  clearInterval(reports)
  await server.up()
  await fetch(`${server.address}/_control/mishaps`, { method: 'DELETE' })
  await settle(tabs)
  await holdAgainstFresh(browser, tabs, server.address)
  await compare(tabs)
}

/** A queue that only grows has a reason. */
async function report(tabs: Tab[]): Promise<void> {
  const counts = tabs.map(async ({ name, page }) => {
    const count: Promise<string> = page
      .evaluate(async () => `${(await vesk.app.outboxAll()).length} texts, ${vesk.app._uploads.size} files`)
      .catch(() => 'loading')
    return `${name} ${await Promise.race([
      count,
      new Promise<string>(resolve => {
        setTimeout(resolve, 5000, 'busy')
      }),
    ])}`
  })
  console.log(`${said.length} written; waiting: ${(await Promise.all(counts)).join(' · ')}`)
}

/** Everything that waits gets its chance: until all queues are empty, for four minutes at most. */
async function settle(tabs: Tab[]): Promise<void> {
  const waiting = (page: Page): Promise<string> =>
    page
      .evaluate(async () => {
        const queued = (await vesk.app.outboxAll()).map(({ preview, failed }) => `${preview} ${failed ?? ''}`)
        const files = [...vesk.app._uploads.values()].map(({ state }) => `file ${state}`)
        return [...(vesk.S.socket?.connected ? [] : ['no link']), ...queued, ...files].join(', ')
      })
      .catch(String)
  for (const { page } of tabs)
    await page.evaluate(() => {
      Object.assign(globalThis, { hidden: false })
      document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
    })
  const end = Date.now() + 240_000
  for (const { page, name } of tabs) {
    let left: string
    while ((left = await waiting(page)) && Date.now() < end) await page.waitForTimeout(1000)
    if (left) fault(`${name}: something still waits: ${left}`)
  }
  await pause(5000)
}

/** The whole chat, opened on this device. */
const onServer = (
  page: Page,
  chat: number,
): Promise<{ id: number; sender: number; words: string; sealed: boolean }[]> =>
  page.evaluate(async id => {
    const all: Message[] = []
    for (let before = Number.MAX_SAFE_INTEGER; ;) {
      const { messages } = (await (await fetch(`/api/chats/${id}/messages?before=${before}`)).json()) as {
        messages: Message[]
      }
      all.unshift(...messages)
      if (messages.length < 50) break
      before = messages[0]!.id
    }
    await vesk.app.e2eeDecryptMessages(all)
    return all.map(message => ({
      id: message.id,
      sender: message.sender_id,
      words: message.type === 'file' ? (message.file_name ?? '') : message.text,
      sealed: !!message.enc && !message._dec && !message._encFile,
    }))
  }, chat)

async function compare(tabs: Tab[]): Promise<void> {
  for (const chat of new Set(said.map(one => one.chat))) {
    for (const { page, name } of tabs) {
      if (!(await page.evaluate(id => vesk.S.chats.some(one => one.id === id), chat))) continue
      const truth = await onServer(page, chat)
      for (const { id, sender, sealed } of truth)
        if (sealed) fault(`${name}, chat ${chat}: ${id} by ${sender} doesn't open`)
      if (name === tabs[0]!.name)
        check(
          chat,
          truth.map(one => one.words),
        )
      await page.evaluate(id => vesk.app.openChat(id), chat)
      await page.waitForTimeout(1500)
      const [drawn, kept] = await page.evaluate(
        async id =>
          [
            vesk.S.messages.map(message => [message.id, message.type === 'file' ? message.file_name : message.text]),
            await new Promise<{ list: Message[]; whole: Range[] }>(resolve => {
              indexedDB.open('vesk-off').onsuccess = ({ target }) => {
                const read = (target as IDBOpenDBRequest).result.transaction('msgs').objectStore('msgs').get(id)
                read.onsuccess = () =>
                  resolve((read.result as { list: Message[]; whole: Range[] } | undefined) ?? { list: [], whole: [] })
              }
            }),
          ] as const,
        chat,
      )
      const wanted = truth.map(one => [one.id, one.words])
      if (JSON.stringify(drawn) !== JSON.stringify(wanted.slice(-drawn.length)))
        fault(
          `${name}, chat ${chat}: the thread differs from the server\n  drawn ${JSON.stringify(drawn.slice(-12))}\n  there ${JSON.stringify(wanted.slice(-12))}`,
        )
      // It may have gaps, as long as it knows of them.
      for (const [from, to] of kept.whole) {
        const [here, there] = [kept.list, truth].map(list =>
          list
            .map(({ id }) => id)
            .filter(id => id >= from && id <= to)
            .join(' '),
        )
        if (here !== there)
          fault(
            `${name}, chat ${chat}: the device's copy differs from the server between ${from} and ${to}\n  kept ${here}\n  there ${there}`,
          )
      }
      const told = new Set<number>()
      const me = await page.evaluate(() => vesk.S.me!.id)
      for (const { chat: where, upTo, before, drawn: seen } of await page.evaluate(
        () => (globalThis as unknown as { receipts: Receipt[] }).receipts,
      )) {
        const from = Math.max(before, Math.min(...seen.filter(id => id > 0)))
        const unseen =
          where === chat &&
          truth.find(one => one.sender !== me && one.id <= upTo && one.id > from && !seen.includes(one.id))
        if (!unseen || told.has(unseen.id)) continue
        told.add(unseen.id)
        fault(
          `${name}, chat ${chat}: ${unseen.id} by ${unseen.sender} ("${unseen.words.slice(0, 12)}") counts as read with ${upTo} and wasn't on the screen, which ended with ${seen.slice(-8).join(' ')}`,
        )
      }
    }
  }
}

/** Each message once, and those of one tab in the order in which they were written. */
function check(chat: number, there: string[]): void {
  const number = ({ words }: Said): number => Number(/\d+/.exec(words))
  const here = said.filter(one => one.chat === chat).sort((one, other) => number(one) - number(other))
  for (const { words: text, gone, unsure, tab } of here) {
    const times = there.filter(one => one === text).length
    if (gone ? times > 0 : unsure ? times > 1 : times !== 1)
      fault(
        `chat ${chat}: "${text.slice(0, 12)}" of ${tab} is there ${times} times${gone ? ', though it was deleted' : ''}`,
      )
  }
  for (const tab of new Set(here.map(one => one.tab))) {
    const order = here
      .filter(one => one.tab === tab && !one.gone)
      .map(one => there.indexOf(one.words))
      .filter(at => at >= 0)
    const wrong = order.findIndex((at, nth) => at < (order[nth - 1] ?? -1))
    if (wrong > 0)
      fault(
        `chat ${chat}: ${tab} wrote in another order: ${order
          .slice(Math.max(0, wrong - 3), wrong + 2)
          .map(at => there[at]!.slice(0, 10))
          .join(' · ')}`,
      )
  }
}

buildPage(OUT, 'trial')
console.log(`Seed ${seed}, ${minutes} minutes`)
const server = await OwnServer.start(OUT, isPlain)
const browser = await chromium.launch({ executablePath: CHROMIUM })
try {
  await play(browser, server)
} finally {
  await browser.close()
  await server.end()
}
console.log(
  `\n${said.length} written, ${said.filter(({ gone }) => gone).length} deleted: ${faults.length ? `${faults.length} faults` : 'nothing lost, doubled, out of order or read unseen'}`,
)
process.exitCode = faults.length ? 1 : 0
