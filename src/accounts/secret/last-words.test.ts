import { beforeEach, expect, test, vi } from 'vitest'
import { leaveEnded } from './last-words'
import { me } from '../chat.fixture'
import { outboxAdd } from '../outbox/outbox'
import { outboxAll } from '../outbox/outbox-list'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { offWipe } from '../../core/net/offline'
import { S } from '../../core/state'
import type { Chat } from '../../chats/types'
import { play } from '../../../tests/helpers/others'

const ended = { id: 5, state: 'ready', ttl: 0, elsewhere: false, peer: { display_name: 'رضا' } }
const notes = { id: 2, type: 'saved' } as Chat
const KEPT = ' — متنِ نفرستاده‌ات در «پیام‌های ذخیره‌شده» است — چیزی که منتظرِ ارسال بود فرستاده نشد: گفتگویش دیگر نیست'
const sent = vi.fn()
/** By chat. */
let drafts: Record<string, string>
let full: boolean
const addToDraft = (id: number, words: string): boolean => {
  if (!full) drafts[id] += `\n${words}`
  return !full
}

beforeEach(async () => {
  await offWipe(me.id)
  drafts = { 2: 'خرید: نان', 5: 'نیمه‌کاره' }
  full = false
  Object.assign(S, { me, chats: [notes], activeChat: null, socket: null })
  play(app, {
    addToDraft,
    draftKeyOf: String,
    draftOf: key => drafts[key] ?? '',
    keepDraft: (key, words) => void (drafts[key] = words),
    chatsKnown: async () => {},
    e2eeSendTyped: sent,
  })
  for (const words of ['یک', 'دو'])
    await outboxAdd({ chat_id: 5, cid: words }, words, 'text', {
      unsealed: { chat: { id: 5, type: 'private' }, words },
    })
  await outboxAdd({ chat_id: 5, cid: 'place' }, '35.7,51.4', 'location')
  await outboxAdd({ chat_id: 5, cid: 'passed on', forward_of: 3 }, 'حرفِ دیگری', 'text')
  await outboxAdd({ chat_id: 5, cid: 'vanishing', ttl: 60 }, 'رمز ۱۲۳۴ است', 'text')
  await outboxAdd({ chat_id: 6, cid: 'other' }, 'جای دیگر')
})

test.each([
  ['by the other', 'رضا چتِ مخفی‌تان را حذف کرد'],
  ['by oneself', 'چتِ مخفی‌ات با رضا روی دستگاهِ دیگرت حذف شد'],
  ['meanwhile', 'چتِ مخفی‌ات با رضا حذف شده است'],
  ['begun anew', 'این چتِ مخفی روی دستگاهِ دیگرت از نو شروع شده'],
] as const)(
  'ended %s: what was still to be written waits in one’s notes, unsent, and nowhere else',
  async (how, told) => {
    await leaveEnded(5, ended, how)
    expect(drafts).toEqual({ 2: 'خرید: نان\nیک\nدو\nنیمه‌کاره', 5: '' })
    expect((await outboxAll()).map(({ cid }) => cid)).toEqual(['other'])
    expect($('.toast')!.textContent).toBe(told + KEPT)
    expect(sent).not.toHaveBeenCalled()
  },
)

test('on a full phone the words stay where they are, until there is room', async () => {
  full = true
  await leaveEnded(5, ended, 'by the other')
  expect([drafts, (await outboxAll()).length]).toEqual([{ 2: 'خرید: نان', 5: 'نیمه‌کاره' }, 6])
  full = false
  await leaveEnded(5, undefined, 'by the other')
  expect([drafts[2], $('.toast')!.textContent]).toEqual(['خرید: نان\nیک\nدو\nنیمه‌کاره', KEPT.slice(3)])
})

test('while nobody looks the end is told later, and holds up nothing', async () => {
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  $('.toast')?.remove()
  await leaveEnded(5, ended, 'by the other')
  expect($('.toast')).toBeNull()
  hidden.mockRestore()
  document.dispatchEvent(new Event('visibilitychange'))
  expect($('.toast')!.textContent).toContain('رضا')
})
