import { expect, test, vi } from 'vitest'
import { scheduleSheet } from './schedule'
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
