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

declare const vesk: { app: App; S: typeof S }

/** Opens a chat in a page that says what it is asked to, and hands it over. */
async function inChat(out: string, measure: (page: Page, peer: number, chat: number) => Promise<number>): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  // Without waiting for the screen's next turn, which would hide small differences.
  const browser = await chromium.launch({ executablePath: CHROMIUM, args: ['--disable-frame-rate-limit', '--disable-gpu-vsync'] })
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
    { text: 'سلام، کجایی؟' }, { text: 'The **trail map** is at https://vesk.example/map' }, { text: 'فردا ساعت ۶، جلوی ایستگاه. اگر دیر شد زنگ بزن که منتظر نمانیم 👌' },
    { type: 'image', text: 'امروز صبح', file_path: '/uploads/a.gif', w: 400, h: 300 }, { type: 'voice', text: '', duration: 12, waveform: JSON.stringify(Array.from({ length: 36 }, (_, at) => at * 2)) },
    { text: 'بله', reply_to: 1, reply_sender: 'آرش', reply_text: 'سلام، کجایی؟' }, { type: 'file', text: '', file_name: 'plan.pdf', file_size: 90_000 },
    { text: 'عالی', reactions: [{ emoji: '👍', user_id: people[0]! }] }, { type: 'call', text: 'voice', duration: 70 }, { text: '😂' },
  ]
  return Array.from({ length: count }, (_, at) => ({
    id: at + 1, chat_id: chat, type: 'text', text: '', sender_id: people[(at >> 2) % 2]!, created_at: 1_760_000_000 + at * 60, read: 1, ...kinds[at % kinds.length],
  }))
}

/** A page of 60 messages until it is painted, against its own markup put into the page bare. */
export function threadPage(out: string): Promise<number> {
  return inChat(out, async (page, peer, chat) => {
    const me = await page.evaluate(() => vesk.S.me!.id)
    return page.evaluate(async ([messages, rounds]) => {
      const painted = (): Promise<void> => new Promise(resolve => { requestAnimationFrame(() => setTimeout(resolve)) })
      const rows = (): Element => document.querySelector('#messages > .thread-rows')!
      vesk.S.messages = messages
      vesk.app.renderMessages()
      const markup = rows().getHTML()
      const time = async (draw: () => void): Promise<number> => {
        rows().replaceChildren()
        await painted()
        const start = performance.now()
        draw()
        await painted()
        return performance.now() - start
      }
      const ours: number[] = [], bare: number[] = []
      for (let round = 0; round < rounds; round++) {
        ours.push(await time(() => vesk.app.renderMessages()))
        bare.push(await time(() => {
          rows().setHTMLUnsafe(markup)
          vesk.app.scrollToBottom(true)
        }))
      }
      // Whatever else runs on the machine can only slow a round down.
      return Math.min(...ours) / Math.min(...bare)
    }, [mixed(60, chat, [me, peer]), ROUNDS] as const)
  })
}

/** A message that arrives in an open thread of 5,000 until it is painted, against one in a thread of 50. */
export function liveMessage(out: string): Promise<number> {
  return inChat(out, async (page, peer, chat) => {
    const me = await page.evaluate(() => vesk.S.me!.id)
    const quickest = (count: number): Promise<number> => page.evaluate(async ([messages, rounds]) => {
      const painted = (): Promise<void> => new Promise(resolve => { requestAnimationFrame(() => setTimeout(resolve)) })
      const last = messages.at(-1)!
      vesk.S.messages = messages
      vesk.app.renderMessages()
      vesk.app.scrollToBottom(true)
      // What was just drawn is put to rest by and by.
      await new Promise(resolve => { setTimeout(resolve, 4000) })
      const times: number[] = []
      for (let round = 1; round <= rounds; round++) {
        await new Promise(resolve => { setTimeout(resolve, 300) })
        await painted()
        const start = performance.now()
        vesk.app.appendMsg({ ...last, id: last.id + round, type: 'text', text: 'رسیدم', created_at: last.created_at + round * 400 })
        vesk.app.scrollToBottom(true)
        await painted()
        times.push(performance.now() - start)
      }
      return Math.min(...times)
    }, [mixed(count, chat, [me, peer]), ROUNDS] as const)
    const short = await quickest(50)
    return await quickest(5000) / short
  })
}
