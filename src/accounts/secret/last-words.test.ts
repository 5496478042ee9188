import { beforeEach, expect, test, vi } from 'vitest'
import { leaveEnded } from './last-words'
import { me } from '../chat.fixture'
import { outboxAdd } from '../outbox/outbox'
import { outboxAll } from '../outbox/outbox-list'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { offWipe } from '../../core/net/offline'
import { S } from '../../core/state'
import { addToDraft } from '../../composer/add-to-draft'
import { draftKeyOf, draftOf, keepDraft } from '../../composer/drafts'
import type { Chat } from '../../chats/types'

const ended = { id: 5, state: 'ready', ttl: 0, elsewhere: false, peer: { display_name: 'رضا' } }
const notes = { id: 2, type: 'saved' } as Chat
const KEPT = ' — متنِ نفرستاده‌ات در «پیام‌های ذخیره‌شده» است'
const draft = (id: number): string => draftOf(draftKeyOf(id))
const sent = vi.fn()

beforeEach(async () => {
  await offWipe(me.id)
  localStorage.clear()
  Object.assign(S, { me, chats: [notes], activeChat: null, socket: null })
  Object.assign(app, { addToDraft, draftKeyOf, draftOf, keepDraft, chatsKnown: async () => {}, e2eeSendTyped: sent })
  keepDraft(draftKeyOf(2), 'خرید: نان')
  keepDraft(draftKeyOf(5), 'نیمه‌کاره')
  for (const words of ['یک', 'دو'])
    await outboxAdd({ chat_id: 5, cid: words }, words, 'text', {
      unsealed: { chat: { id: 5, type: 'private' }, words },
    })
  await outboxAdd({ chat_id: 5, cid: 'place' }, '35.7,51.4', 'location')
  await outboxAdd({ chat_id: 6, cid: 'other' }, 'جای دیگر')
})

test.each([
  ['the other side has ended it', false, 'رضا چتِ مخفی‌تان را حذف کرد'],
  ['it was begun anew on another device of one’s own', true, 'این چتِ مخفی روی دستگاهِ دیگرت از نو شروع شده'],
])('%s: what was still to be written waits in one’s notes, unsent, and nowhere else', async (_, anew, told) => {
  await leaveEnded(5, ended, anew)
  expect([draft(2), draft(5)]).toEqual(['خرید: نان\nیک\nدو\nنیمه‌کاره', ''])
  expect((await outboxAll()).map(({ cid }) => cid)).toEqual(['other'])
  expect($('.toast')!.textContent).toBe(told + KEPT)
  expect(sent).not.toHaveBeenCalled()
})

test('on a full phone the words stay where they are, until there is room', async () => {
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await leaveEnded(5, ended)
  full.mockRestore()
  expect([draft(2), draft(5), (await outboxAll()).length]).toEqual(['خرید: نان', 'نیمه‌کاره', 4])
  await leaveEnded(5)
  expect([draft(2), $('.toast')!.textContent]).toEqual(['خرید: نان\nیک\nدو\nنیمه‌کاره', KEPT.slice(3)])
})
