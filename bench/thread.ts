import { chromium, type Page } from '@playwright/test'
import { buildPage } from '../scripts/build'
import { CHROMIUM } from '../tests/helpers/chromium'
import { chatOf, reader } from '../tests/helpers/people'
import { OwnServer } from '../tests/helpers/server'
import type { Message } from '../src/conversation/types'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'

const ROUNDS = 21
const PIXEL = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')

declare const vesk: { app: App; S: typeof S; toast(words: string): void }

/** Opens a chat in a page that says what it is asked to, and hands it over. */
async function inChat(
  out: string,
  measure: (page: Page, peer: number, chat: number) => Promise<number>,
): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    const options = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, bypassCSP: true }
    const [one, other] = [await reader(browser, server, options), await reader(browser, server)]
    const { page } = one
    const chat = await chatOf(one, other)
    await page.route('**/uploads/**', route => route.fulfill({ body: PIXEL, contentType: 'image/gif' }))
    await page.evaluate('globalThis.__name = named => named')
    await page.evaluate(id => vesk.app.openChat(id), chat)
    await page.waitForSelector('#messages > .thread-rows')
    return await measure(page, other.id, chat)
  } finally {
    await browser.close()
    await server.end()
  }
}

/** Messages of every kind, as a talk between two has them. */
function mixed(count: number, chat: number, people: readonly number[]): Message[] {
  const kinds: Partial<Message>[] = [
    { text: 'سلام، کجایی؟' },
    { text: 'The **trail map** is at https://vesk.example/map' },
    { text: 'فردا ساعت ۶، جلوی ایستگاه. اگر دیر شد زنگ بزن که منتظر نمانیم 👌' },
    { type: 'image', text: 'امروز صبح', file_path: '/uploads/a.gif', w: 400, h: 300 },
    { type: 'voice', text: '', duration: 12, waveform: JSON.stringify(Array.from({ length: 36 }, (_, at) => at * 2)) },
    { text: 'بله', reply_to: 1, reply_sender: 'آرش', reply_text: 'سلام، کجایی؟' },
    { type: 'file', text: '', file_name: 'plan.pdf', file_size: 90_000 },
    { text: 'عالی', reactions: [{ emoji: '👍', user_id: people[0]! }] },
    { type: 'call', text: 'voice', duration: 70 },
    { text: '😂' },
  ]
  return Array.from({ length: count }, (_, at) => ({
    id: at + 1,
    chat_id: chat,
    type: 'text',
    text: '',
    sender_id: people[(at >> 2) % 2]!,
    created_at: 1_760_000_000 + at * 60,
    read: 1,
    ...kinds[at % kinds.length],
  }))
}

type Work = 'ThreadTime' | 'RecalcStyleDuration'

/** The processor's seconds that the page has used, for everything or for working out styles: other work on the machine doesn't count. */
async function meter(page: Page, work: Work = 'ThreadTime'): Promise<() => Promise<number>> {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Performance.enable')
  return async () => (await browser.send('Performance.getMetrics')).metrics.find(({ name }) => name === work)!.value
}

const median = (numbers: number[]): number => numbers.toSorted((a, b) => a - b)[numbers.length >> 1]!

/** What a page of 60 messages costs until it is painted, against its own markup put in bare. */
export function threadPage(out: string): Promise<number> {
  return inChat(out, async (page, peer, chat) => {
    const spent = await meter(page)
    const me = await page.evaluate(() => vesk.S.me!.id)
    const markup = await page.evaluate(
      messages => {
        vesk.S.messages = messages
        vesk.app.renderMessages()
        return document.querySelector('#messages > .thread-rows')!.getHTML()
      },
      mixed(60, chat, [me, peer]),
    )
    const costOf = async (bare: string): Promise<number> => {
      const painted = (): Promise<void> =>
        page.evaluate(
          () =>
            new Promise(resolve => {
              requestAnimationFrame(() => setTimeout(resolve))
            }),
        )
      await page.evaluate(() => document.querySelector('#messages > .thread-rows')!.replaceChildren())
      await painted()
      const before = await spent()
      await page.evaluate(text => {
        if (text) document.querySelector('#messages > .thread-rows')!.setHTMLUnsafe(text)
        else vesk.app.renderMessages()
        vesk.app.scrollToBottom(true)
      }, bare)
      await painted()
      return (await spent()) - before
    }
    // The browser gets faster at some point, for both: only neighbours compare.
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round++) ratios.push((await costOf('')) / (await costOf(markup)))
    return median(ratios)
  })
}

/** What a message that arrives in an open thread of 5,000 costs the page until it is painted, against one in a thread of 50. */
export function liveMessage(out: string): Promise<number> {
  // Both are open, and take turns: a machine that is busy for a while slows both of them.
  return inChat(out, (...short) =>
    inChat(out, async (...long) => {
      const arrive = [await fullThread(50, ...short), await fullThread(5000, ...long)]
      const costs: number[][] = [[], []]
      for (let round = 0; round < 2 * ROUNDS; round++)
        for (const [at, cost] of arrive.entries()) costs[at]!.push(await cost())
      const [few, many] = costs.map(least)
      return many! / few!
    }),
  )
}

/** The style work for a message that arrives once a short notice has come and gone, against one before it. */
export function afterNotice(out: string): Promise<number> {
  return inChat(out, async (page, peer, chat) => {
    const arrive = await fullThread(300, page, peer, chat, 'RecalcStyleDuration')
    const cost = async (): Promise<number> => {
      const costs: number[] = []
      for (let round = 0; round < ROUNDS; round++) costs.push(await arrive())
      return least(costs)
    }
    const before = await cost()
    await page.evaluate(() => vesk.toast('کپی شد'))
    await page.waitForFunction(() => !document.querySelector('.toast'))
    return (await cost()) / before
  })
}

/** Whatever else runs on the machine can only make a round dearer. */
const least = (numbers: number[]): number => median(numbers.toSorted((a, b) => a - b).slice(0, numbers.length >> 1))

/** Fills the open thread; what it gives back lets one more message arrive, and tells the cost. */
async function fullThread(
  count: number,
  page: Page,
  peer: number,
  chat: number,
  work?: Work,
): Promise<() => Promise<number>> {
  const me = await page.evaluate(() => vesk.S.me!.id)
  const spent = await meter(page, work)
  await page.evaluate(
    async messages => {
      for (const message of messages.slice(0, 1)) await vesk.app.arrived(message)
      await Promise.all(messages.slice(1).map(message => vesk.app.arrived(message)))
      vesk.app.scrollToBottom(true)
    },
    mixed(count, chat, [me, peer]),
  )
  // The browser puts what was just drawn to rest by and by.
  await page.waitForTimeout(5000)
  return async () => {
    const before = await spent()
    await page.evaluate(async from => {
      const last = vesk.S.messages.at(-1)!
      await vesk.app.arrived({
        ...last,
        id: last.id + 1,
        sender_id: from,
        type: 'text',
        text: 'رسیدم',
        created_at: last.created_at + 400,
      })
      await new Promise(resolve => {
        requestAnimationFrame(() => setTimeout(resolve))
      })
    }, peer)
    const cost = (await spent()) - before
    // Its entrance ends.
    await page.waitForTimeout(350)
    return cost
  }
}
