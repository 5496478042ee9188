import { expect, test, vi } from 'vitest'
import { scheduleSheet } from './schedule'
import { loadScheduledBar } from './scheduled-bar'
import { field, me, openChat, reza, slowQueue, type } from '../composer.fixture'
import { draftKeyOf, draftOf } from '../drafts'
import { write } from '../field'
import { offer } from '../../core/app'
import { $ } from '../../core/dom'
import { html, nodes } from '../../core/markup'
import { S } from '../../core/state'
import type { Chat } from '../../chats/types'
import type { Message } from '../../conversation/types'

test('a message that waits on the server stands in the bar, though the answer to its scheduling got lost; another tap replaces it', async () => {
  const chat = { id: 4, type: 'channel' } as Chat
  const scheduled: object[] = []
  Object.assign(S, { me: { id: 7 }, activeChat: chat })
  offer({ e2eeDecryptMessages: async messages => messages, newCid: () => 'c', e2eeSeal: async (_, text) => ({ text }) })
  document.body.replaceChildren(
    nodes(html`
      <div id="app"></div>
      <div id="pinbar"></div>
    `),
  )
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    if (method === 'DELETE' && url.endsWith('/scheduled/5')) scheduled.length = 0
    if (method !== 'POST') return Response.json({ scheduled })
    scheduled.push({ id: 5, ...(JSON.parse(body as string) as object) })
    throw new TypeError('cut')
  })
  S.replyTo = { id: 3 } as Message
  scheduleSheet(chat, 'فردا')
  $('.sheet .sheet-go')!.click()
  await vi.waitFor(() => expect($('#schedBar')?.textContent).toContain('۱ پیام'))
  expect($('.sheet .form-error')!.textContent).toBeTruthy()
  expect(scheduled).toMatchObject([{ reply_to: 3 }])

  write($<HTMLTextAreaElement>('.sheet textarea')!, 'فردا ساعت هشت')
  $('.sheet .sheet-go')!.click()
  $('.sheet-overlay')!.click()
  await vi.waitFor(() => expect(draftOf(draftKeyOf(4)), 'nobody else has the words').toBe('فردا ساعت هشت'))
  await vi.waitFor(() => expect(scheduled).toMatchObject([{ text: 'فردا ساعت هشت' }]))
})

test('what is written into the sheet stands in the composer at once, also for a killed app, and leaves it with the message', async () => {
  slowQueue()
  S.me = me
  openChat()
  type('فردا')
  scheduleSheet(reza, 'فردا')
  write($<HTMLTextAreaElement>('.sheet textarea')!, 'فردا ساعت هشت ')
  expect([localStorage.getItem(draftKeyOf(reza.id)), field().value]).toEqual(['فردا ساعت هشت ', 'فردا ساعت هشت '])
  $('.sheet-overlay')!.click()
  await vi.waitFor(() => expect($('.sheet')).toBeNull())

  offer({ e2eeSeal: async (_, text) => ({ text }) })
  vi.stubGlobal('fetch', async () => Response.json({ scheduled: [] }))
  scheduleSheet(reza, field().value)
  $('.sheet .sheet-go')!.click()
  await vi.waitFor(() => expect([draftOf(draftKeyOf(reza.id)), field().value]).toEqual(['', '']))
})

test('a message that the browser has sent twice over a breaking line waits once', async () => {
  const chat = { id: 4, type: 'channel' } as Chat
  Object.assign(S, { me: { id: 7 }, activeChat: chat })
  offer({ e2eeDecryptMessages: async messages => messages })
  document.body.replaceChildren(Object.assign(document.createElement('div'), { id: 'pinbar' }))
  const send_at = Date.now() / 1000 + 3600
  const waiting = [5, 6].map(id => ({ id, text: 'فردا', send_at }))
  const deleted = new Set<string>()
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    if (method === 'DELETE') deleted.add(url)
    return Response.json({ scheduled: [...waiting, { id: 7, text: 'فردا', send_at: send_at + 60 }] })
  })
  await loadScheduledBar(chat)
  expect([$('#schedBar')?.textContent, deleted]).toEqual([
    expect.stringContaining('۲ پیام'),
    new Set(['/api/scheduled/6']),
  ])
})
