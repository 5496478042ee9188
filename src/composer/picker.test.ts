import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../core/app'
import { $, $$ } from '../core/dom'
import { S } from '../core/state'
import type { Message } from '../conversation/types'
import { field, me, openChat, reza, slowQueue, tap, type } from './composer.fixture'
import { backspace, insertEmoji } from './picks/emoji-page'
import { sendPicked } from './picks/send-picked'

beforeEach(() => {
  localStorage.clear()
  S.me = me
  slowQueue()
  openChat()
})

test('the panel takes the keyboard’s place and puts emoji at the caret', async () => {
  localStorage.setItem('emojiFreq', '{"🔥":2}')
  field().focus()
  tap('#emojiBtn')
  expect([app._composer!.pickerOpen(), document.activeElement === field()]).toEqual([true, false])
  await vi.waitFor(() => expect($$('[data-section]').map(section => section.dataset.section)).toHaveLength(9), 5000)
  type('ab')
  field().setSelectionRange(1, 2)
  $('[data-section="used"] [data-emoji]')!.click()
  expect([field().value, localStorage.getItem('draft:7:1'), localStorage.getItem('emojiFreq')]).toEqual([
    'a🔥',
    'a🔥',
    '{"🔥":3}',
  ])

  const search = $<HTMLInputElement>('#emojiPanel input')!
  const look = (words: string): string => {
    search.value = words
    search.dispatchEvent(new Event('input'))
    return $('.em-found')!.textContent
  }
  expect(look('zzzz')).toContain('یافت نشد')
  expect(look('کیک جشن')).toContain('🎂')
  look('')
  expect($$('#emojiPanel section').map(({ hidden }) => hidden)).toEqual([
    true,
    ...Array.from({ length: 9 }, () => false),
  ])
  tap('#emojiBtn')
  expect([app._composer!.pickerOpen(), document.activeElement]).toEqual([false, field()])
})

test.each([
  ['a👨‍👩‍👧', 'a'],
  ['🇮🇷🇮🇷', '🇮🇷'],
  ['', ''],
])('one press deletes the last character of "%s"', (words, left) => {
  type(words)
  field().setSelectionRange(words.length, words.length)
  backspace(field())
  expect(field().value).toBe(left)
})

test('what is selected goes first', () => {
  type('یک دو')
  field().setSelectionRange(0, 3)
  backspace(field())
  expect(field().value).toBe('دو')
  field().setSelectionRange(0, 1)
  insertEmoji(field(), '🙂')
  expect(field().value).toBe('🙂و')
})

test('a picked sticker answers as a text does, and goes open; with a full queue its bubble goes again', async () => {
  const outboxAdd = vi.fn().mockResolvedValueOnce({}).mockResolvedValueOnce(null)
  app.outboxAdd = outboxAdd
  S.replyTo = { id: 5, sender_name: 'رضا', text: 'کجایی؟', type: 'text' } as Message
  for (let times = 0; times < 2; times++) await sendPicked(reza, 'sticker', '/stickers/smile.svg')
  expect(S.messages).toMatchObject([{ type: 'sticker', reply_to: 5, reply_text: 'کجایی؟', pending: true }])
  expect([outboxAdd.mock.calls.map(([payload]) => payload as object), S.replyTo]).toEqual([
    [
      { chat_id: 1, type: 'sticker', file_path: '/stickers/smile.svg', cid: 'cid0', reply_to: 5 },
      { chat_id: 1, type: 'sticker', file_path: '/stickers/smile.svg', cid: 'cid1' },
    ],
    null,
  ])
})

test.each(['stickers', 'gifs'])('in the %s a double tap sends once, and a later one again', async mode => {
  localStorage.setItem('picker_mode', mode)
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('cut')))
  const catalog = { mine: [], featured: [], shared: [], gif_packs: [] }
  S.stickerData = { ...catalog, packs: [{ id: 1, title: 'لبخند', stickers: [{ file_path: '/stickers/smile.svg' }] }] }
  const outboxAdd = vi.fn().mockResolvedValue(null)
  app.outboxAdd = outboxAdd
  tap('#emojiBtn')
  const picture = await vi.waitUntil(() => $(`[data-page="${mode}"] [data-pick]`), 5000)
  for (const timeStamp of [1000, 1200, 1600])
    picture.dispatchEvent(
      Object.defineProperty(new MouseEvent('click', { bubbles: true }), 'timeStamp', { value: timeStamp }),
    )
  expect(outboxAdd).toHaveBeenCalledTimes(2)
})

test('where only words are taken there is nothing but emoji', async () => {
  localStorage.setItem('picker_mode', 'stickers')
  app.isSecretChat = () => true
  tap('#emojiBtn')
  await vi.waitFor(() => expect($('[data-page="emoji"]')!.hidden).toBe(false), 5000)
  expect($$('#emojiPanel [role=tab]')).toEqual([])
})
