import { expect, test, vi } from 'vitest'
import { scheduleSheet } from './schedule'
import { draftKeyOf, draftOf } from '../drafts'
import { offer } from '../../core/app'
import { $ } from '../../core/dom'
import { html, nodes } from '../../core/markup'
import { S } from '../../core/state'
import type { Chat } from '../../chats/types'
import type { Message } from '../../conversation/types'

test('a message that waits on the server stands in the bar, though the answer to its scheduling got lost', async () => {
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
  vi.stubGlobal('fetch', async (_url: string, { method, body }: RequestInit) => {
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

  $<HTMLTextAreaElement>('.sheet textarea')!.value = 'فردا ساعت هشت'
  $('.sheet .sheet-go')!.click()
  $('.sheet-overlay')!.click()
  await vi.waitFor(() => expect(draftOf(draftKeyOf(4)), 'nobody else has the words').toBe('فردا ساعت هشت'))
})

test('a tap beside the sheet asks before it takes away what was written there', async () => {
  scheduleSheet({ id: 4, type: 'channel' } as Chat, 'فردا')
  $<HTMLTextAreaElement>('.sheet textarea')!.value = 'فردا ساعت هشت'
  $('.sheet-overlay')!.click()
  expect([!!$('.ui-confirm'), $<HTMLTextAreaElement>('.sheet textarea')?.value]).toEqual([true, 'فردا ساعت هشت'])
  $('.ui-confirm')!.remove()
  $<HTMLTextAreaElement>('.sheet textarea')!.value = 'فردا'
  $('.sheet-overlay')!.click()
  await vi.waitFor(() => expect($('.sheet')).toBeNull())
})
