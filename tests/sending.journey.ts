/*
 * Follows texts from a queue on the writer's device to the reader's, across an outage, a reload
 * and a second tab. Sending and reading both go through the app's own functions inside the page,
 * so sealing and opening are really exercised. At the end the server's records are searched for
 * the plain words.
 */
import type { Browser, Page } from '@playwright/test'
import type { Message } from '../src/conversation/types'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import type { OwnServer } from './helpers/server'
import { installApp } from './helpers/worker'

declare const vesk: { app: App; S: typeof S }

/**
 * Each person gets a browser context of their own, hence separate cookies and storage. Signing up
 * precedes the first page, so the app loads already signed in.
 */
async function person(browser: Browser, server: OwnServer): Promise<{ page: Page; id: number }> {
  const context = await browser.newContext({ baseURL: server.address })
  const { id } = await signUp(context)
  const page = await context.newPage()
  await installApp(page)
  await ready(page)
  return { page, id }
}

/**
 * The `in` check comes first because naming `vesk` before the app has set it would throw and end
 * the wait.
 */
const ready = (page: Page): Promise<unknown> => page.waitForFunction(() => 'vesk' in globalThis && vesk.S.e2eeReady)
const connected = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => 'vesk' in globalThis && vesk.S.socket?.connected)

/** As the composer does it. */
const send = (page: Page, chat: number, ...texts: string[]): Promise<boolean[]> =>
  page.evaluate(
    async ([id, words]) => {
      // Each text is awaited before the next begins, so the queue keeps the order of the
      // arguments.
      const results: boolean[] = []
      for (const text of words)
        results.push(
          await vesk.app.e2eeSendText(
            vesk.S.chats.find(one => one.id === id)!,
            text,
          ),
        )
      return results
    },
    [chat, texts] as const,
  )

const waiting = (page: Page): Promise<string[]> =>
  page.evaluate(async () => (await vesk.app.outboxAll()).map(item => item.preview))

/** The chat's messages as this person's device opens them. */
const read = (page: Page, chat: number): Promise<string[]> =>
  page.evaluate(async id => {
    const { messages } = (await (await fetch(`/api/chats/${id}/messages`)).json()) as { messages: Message[] }
    return (await vesk.app.e2eeDecryptMessages(messages)).map(message => message.text)
  }, chat)

test('three texts written without a network arrive after a restart: once, in order, sealed, though an answer is lost and two tabs are open', async ({
  browser,
  server,
  request,
}) => {
  const [ann, ben] = [await person(browser, server), await person(browser, server)]
  const answer = await ann.page.request.post('/api/chats/private', { data: { user_id: ben.id } })
  const { chat } = (await answer.json()) as { chat: { id: number } }
  await ann.page.evaluate(() => vesk.app.refreshChats())
  expect(await send(ann.page, chat.id, 'صفر')).toEqual([true])
  await expect.poll(() => read(ben.page, chat.id)).toEqual(['صفر'])

  await server.down()
  // Writing begins only after the page has noticed the outage; otherwise a text could still take
  // the online path.
  await ann.page.waitForFunction(() => !vesk.S.socket?.connected)
  // True here means taken into the queue, not delivered: the server is down.
  expect(await send(ann.page, chat.id, 'یک', 'دو', 'ستارهٔ سوم', 'پشیمانم')).toEqual([true, true, true, true])
  // Neither the reload nor the second tab can reach the server; both must start from what
  // installing left in this context.
  await ann.page.reload()
  const second = await ann.page.context().newPage()
  await second.goto('/')
  await Promise.all([ready(ann.page), ready(second)])
  expect(await waiting(second)).toEqual(['یک', 'دو', 'ستارهٔ سوم', 'پشیمانم'])
  await second.evaluate(async () => {
    // Dropped in one tab though written in the other, before any connection, so the last text must
    // never arrive.
    await vesk.app.outboxDrop((await vesk.app.outboxAll()).at(-1)!.cid)
  })

  await server.up()
  // Possible only once the server is up, and needed before the tabs send: two sends go unanswered
  // and must be repeated without ben seeing a double.
  await request.post('/_control/mishaps', { data: { path: 'message:send', kind: 'mute', times: 2 } })
  await Promise.all([connected(ann.page), connected(second)])
  await expect.poll(() => read(ben.page, chat.id)).toEqual(['صفر', 'یک', 'دو', 'ستارهٔ سوم'])
  await expect.poll(() => waiting(ann.page)).toEqual([])
  const records = await (await request.get('/_control/records')).text()
  // Finding the chat's id shows that the records do cover this chat; without it, the two missing
  // texts would prove nothing.
  expect(
    [`"chat_id":${chat.id}`, 'ستارهٔ سوم', 'پشیمانم'].map(words => records.includes(words)),
    'nothing plain on the server',
  ).toEqual([true, false, false])
})
