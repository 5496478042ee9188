/*
 * Serves a trial page from a server of its own, fills the chat list from a made-up answer to
 * `/api/chats`, and returns the app's drawing time divided by the time of putting the same markup
 * in directly. Everything timed runs in one `evaluate`, so both sides share a page and a clock.
 * The markup is read once from the list as first drawn, before a round replaces that element. The
 * two sides then take turns on emptied copies of it.
 */
import { chromium } from '@playwright/test'
import { buildPage } from '../scripts/build'
import { CHROMIUM } from '../tests/helpers/chromium'
import { signUp } from '../tests/helpers/people'
import { OwnServer } from '../tests/helpers/server'
import type { Chat } from '../src/chats/types'
import type { App } from '../src/core/app'

const CHATS = 1000
const ROUNDS = 31

declare const vesk: { app: App; enterChatArea(): void }

/**
 * The fields repeat with different periods, so neighbouring rows differ. At index 7 the chat is a
 * group (7 % 3 is 1) with 3 unread, muted, and its last message is from the reader, because 7 is
 * odd.
 */
function chatsOf(reader: number): Partial<Chat>[] {
  const words = ['سلام، کجایی؟', 'See you at nine **sharp**', 'فایل نهایی را گذاشتم، نگاهی بینداز و خبر بده 👌']
  return Array.from({ length: CHATS }, (_, at) => ({
    id: at + 1,
    type: (['private', 'group', 'channel'] as const)[at % 3]!,
    title: `گفتگوی ${at}`,
    peer_id: at + 9000,
    unread: at % 4,
    muted: at % 7 === 0,
    last_message: {
      id: at + 1,
      chat_id: at + 1,
      type: 'text',
      text: words[at % 3]!,
      sender_id: at % 2 ? reader : 9000,
      sender_name: 'آرش کمانی',
      created_at: Date.now() / 1000 - at * 900,
      read: at % 4 === 1,
    },
  }))
}

/** The list of a thousand chats until it is painted, against its own markup put into the page bare. */
export async function chatList(out: string): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    // The page's own policy forbids what the comparison does.
    const context = await browser.newContext({
      baseURL: server.address,
      viewport: { width: 390, height: 844 },
      bypassCSP: true,
      serviceWorkers: 'block',
    })
    const { id } = await signUp(context)
    const page = await context.newPage()
    await page.route('**/api/chats', route => route.fulfill({ json: { chats: chatsOf(id) } }))
    // The compiler puts names on functions with a helper that the page doesn't have.
    await page.addInitScript('globalThis.__name = named => named')
    await page.goto('/')
    await page.waitForSelector('#nav [data-tab]')
    await page.evaluate(() => vesk.enterChatArea())
    // The markup taken below is the yardstick, so all 1,000 rows have to be there first.
    await page.waitForFunction(count => document.querySelectorAll('#chatList > *').length === count, CHATS)
    return await page.evaluate(async rounds => {
      const painted = (): Promise<void> =>
        new Promise(resolve => {
          // A frame callback runs before its frame is painted; the timeout set inside it lets
          // layout and paint come first, so they count in the time.
          requestAnimationFrame(() => setTimeout(resolve))
        })
      const markup = document.querySelector('#chatList')!.getHTML()
      const time = async (draw: (list: Element) => void): Promise<number> => {
        // `cloneNode()` without an argument keeps the attributes and drops the children, so a
        // round starts from an empty list that still answers to `#chatList`.
        const list = document.querySelector('#chatList')!.cloneNode() as Element
        document.querySelector('#chatList')!.replaceWith(list)
        // Taking the old rows away is painted before the clock starts.
        await painted()
        const start = performance.now()
        draw(list)
        await painted()
        return performance.now() - start
      }
      const ours: number[] = []
      const bare: number[] = []
      for (let round = 0; round < rounds; round++) {
        ours.push(await time(() => vesk.app.renderChatList()))
        bare.push(await time(list => list.setHTMLUnsafe(markup)))
      }
      // Whatever else runs on the machine can only slow a round down.
      return Math.min(...ours) / Math.min(...bare)
    }, ROUNDS)
  } finally {
    await browser.close()
    await server.end()
  }
}
