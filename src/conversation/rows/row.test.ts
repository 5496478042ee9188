import { beforeEach, expect, test } from 'vitest'
import { $, $$ } from '../../core/dom'
import { S } from '../../core/state'
import type { Message } from '../types'
import { callWords } from './cards'
import { quoteLabel } from './context'
import { mediaPath } from './media-path'
import { drawn, ME, openTestChat, said } from './rows.fixture'
import { fmtViews } from './stamp'

beforeEach(() => openTestChat())

const EVIL = `"><img src=x onerror="alert(1)"><b>&amp;'`
const evilCard = JSON.stringify({ name: EVIL, phone: EVIL })

test.each<[string, Partial<Message>]>([
  ['words', { text: EVIL }],
  ['a name', { sender_name: EVIL }],
  ['a file name', { type: 'file', file_name: EVIL }],
  ['a song', { type: 'file', file_name: `${EVIL}.mp3` }],
  ['a contact card', { type: 'contact', text: evilCard }],
  [
    'a poll',
    {
      type: 'poll',
      poll: {
        question: EVIL,
        options: [{ id: 1, text: EVIL, votes: EVIL as unknown as number }],
        my_votes: [],
        total_voters: 0,
        multiple: false,
      },
    },
  ],
  ['a quote', { reply_to: 7, reply_sender: EVIL, reply_text: EVIL }],
  ['a source', { forward_from: EVIL, forward_from_type: EVIL }],
  ['a picture', { type: 'image', text: '', file_path: EVIL, thumb: EVIL }],
  ['a sticker', { type: 'sticker', text: '', file_path: EVIL }],
  ['a reaction', { reactions: [{ emoji: EVIL, user_id: 4 }] }],
])('markup in %s shows as text', (_, fields) => {
  openTestChat('group')
  const row = drawn(said(fields))
  expect($$('[onerror], [src="x"]', row)).toEqual([])
  expect($('.bubble b > b, .text b', row)).toBeNull()
  expect(row.querySelectorAll('.bubble')).toHaveLength(1)
})

test('media load only from the service and from this page', () => {
  const allowed = ['/uploads/a.jpg', '/stickers/cat.svg', '/gifs/heart-pulse.svg', 'blob:http://localhost/1']
  const refused = [
    'https://evil.example/a.jpg',
    '//evil.example/a',
    '/api/me',
    '/stickers/../api/me',
    'javascript:alert(1)',
    'data:image/svg+xml,<svg/>',
    '',
    undefined,
  ]
  expect(allowed.map(mediaPath)).toEqual(allowed)
  expect(refused.map(mediaPath)).toEqual(refused.map(() => null))
})

test('each message says whose it is, and a note what it is', () => {
  const spoken = (fields: Partial<Message>): (string | null)[] => {
    const row = drawn(said(fields))
    return [row, ...$$('[role="group"]', row)].map(unit => unit.getAttribute('aria-label'))
  }
  expect(spoken({ sender_name: 'نیلو' })).toEqual(['نیلوفر'])
  expect(spoken({ sender_id: ME, type: 'voice', text: '' })).toEqual(['شما', 'پیام صوتی'])
  openTestChat('group')
  expect(spoken({ sender_name: 'آرش', type: 'videonote', text: '' })).toEqual(['آرش', 'پیام ویدیویی'])
})

const ticks = (fields: Partial<Message>): string | undefined =>
  $('.tick', drawn(said({ sender_id: ME, ...fields })))?.classList[1]

test('ticks tell how far an own message got, and none stand where nobody reads along', () => {
  expect(
    [
      {},
      { delivered: 1 as const },
      { delivered: 1 as const, read: 1 as const },
      { read: 1 as const, changing: true },
      { id: -1, pending: true, cid: 'a' },
      { id: -1, pending: true, cid: 'a', failed: 'نشد' },
      { id: -1, pending: true },
    ].map(ticks),
  ).toEqual(['sent', 'delivered', 'read', 'pending', 'pending', 'failed', undefined])
  openTestChat('saved')
  expect(ticks({})).toBeUndefined()
  openTestChat('channel')
  const post = drawn(said({ sender_id: ME, views: 1250 }))
  expect(post.matches('.other')).toBe(true)
  expect($('.tick', post)).toBeNull()
  expect($('.views-count', post)!.textContent).toBe('۱٫۳K')
})

test('views are rounded as people read them', () => {
  expect([999, 1250, 15_400, 999_999, 1_000_000, 2_500_000].map(fmtViews)).toEqual([
    '۹۹۹',
    '۱٫۳K',
    '۱۵K',
    '۱۰۰۰K',
    '۱M',
    '۲٫۵M',
  ])
})

test.each<[string, Partial<Message>, string]>([
  ['words', {}, 'st-inline'],
  ['English in the Persian page', { text: 'hello' }, 'st-inline st-flip'],
  ['a bare picture', { type: 'image', text: '' }, 'st-over'],
  ['a captioned picture', { type: 'image' }, 'st-inline'],
  [
    'a bare picture with a reaction',
    { type: 'image', text: '', reactions: [{ emoji: '👍', user_id: ME }] },
    'st-inline',
  ],
  ['a voice note', { type: 'voice', text: '' }, 'st-flow'],
  ['one emoji', { text: '👍' }, 'st-over'],
  ['refused words', { id: -1, sender_id: ME, pending: true, cid: 'a', failed: 'نشد' }, 'st-flow'],
])('the time of %s stands where there is room', (_, fields, mode) => {
  const row = drawn(said(fields))
  const bubble = $('.bubble', row)!
  expect([...bubble.classList].filter(name => name.startsWith('st-')).join(' ')).toBe(mode)
  // What lies over the words' line keeps its room free at their end.
  if (mode.startsWith('st-inline')) expect($('.stamp-pad', row)!.textContent).toBe($('.stamp', row)!.textContent)
})

test('words that a hidden character turns around end before the room for the time', () => {
  const row = drawn(said({ text: '\u202Eab \u2066cd' }))
  expect($('.stamp-pad', row)!.previousSibling!.textContent).toMatch(/\u2069.*\u202C$/)
})

test.each([
  [
    'video-missed-cancelled',
    ['تماس تصویری خروجی', 'لغو شد', false],
    ['تماس تصویری بی‌پاسخ', 'برای تماس دوباره بزنید', true],
  ],
  ['voice-missed-declined', ['تماس صوتی خروجی', 'رد شد', false], ['تماس صوتی ورودی', 'رد کردید', false]],
  ['voice', ['تماس صوتی خروجی', '۱:۱۵', false], ['تماس صوتی ورودی', '۱:۱۵', false]],
])('a call that ended as %s', (text, caller, called) => {
  const words = (sender_id: number): unknown[] => {
    const { title, line, red } = callWords(said({ type: 'call', text, sender_id, duration: 75.9 }))
    return [title, line, red]
  }
  expect(words(ME)).toEqual(caller)
  expect(words(2)).toEqual(called)
})

test('one-time media are never in the thread, and their button says where they stand', () => {
  const button = (fields: Partial<Message>): [string, boolean] => {
    const row = drawn(said({ type: 'image', text: '', file_path: '/uploads/secret.jpg', view_ttl: -1, ...fields }))
    expect($('img, [data-src]', row)).toBeNull()
    const found = $<HTMLButtonElement>('[data-onetime]', row)!
    return [$('small', found)!.textContent, found.disabled]
  }
  expect(button({ sender_id: ME })).toEqual(['هنوز باز نشده', true])
  expect(button({ sender_id: ME, viewed_at: 5 })).toEqual(['دیده شد', true])
  expect(button({})).toEqual(['یک بار می‌توانی ببینی', false])
  expect(button({ view_ttl: 10 })).toEqual(['۱۰ ثانیه', false])
  expect(button({ viewed_at: 5 })).toEqual(['باز شده', true])
})

test('a quote names what it answers', () => {
  const file = said({ type: 'file', text: '', file_name: 'a.pdf' })
  expect([
    quoteLabel('file', '', file),
    quoteLabel('file', ''),
    quoteLabel('image', ' '),
    quoteLabel('call', 'video-missed'),
    quoteLabel('contact', '{"name":"آرش"}'),
    quoteLabel('contact', 'x'),
    quoteLabel('text', 'رمز ||۱۲۳||'),
  ]).toEqual(['a.pdf', 'فایل', 'عکس', 'تماس تصویری', 'مخاطب: آرش', 'مخاطب', 'رمز ▒'])
})

test('a name at the beginning of a quote leaves its words from right to left', () => {
  const name = $(
    '.quote bdi',
    drawn(said({ reply_to: 7, reply_type: 'text', reply_text: '@sara طناب دستِ توئه؟ https://a.ir' })),
  )!
  expect([name.dir, name.textContent, name.parentElement!.textContent]).toEqual([
    'ltr',
    '@sara',
    '@sara طناب دستِ توئه؟ https://a.ir',
  ])
})

test('a record that lacks what its kind needs is still drawn', () => {
  for (const type of [
    'image',
    'video',
    'voice',
    'file',
    'videonote',
    'sticker',
    'poll',
    'location',
    'contact',
    'call',
    'unheard-of',
  ] as Message['type'][]) {
    expect(
      $('.bubble', drawn({ id: 9, chat_id: 5, sender_id: 2, created_at: 1, type } as Message)),
      type,
    ).not.toBeNull()
  }
  S.activeChat = null
  expect($('.bubble', drawn(said()))).not.toBeNull()
})
