import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from './types'
import type { Chat } from '../chats/types'
import { confirmDeleteMsgs } from './delete-messages'
import { deletions } from './deletions'
import { msgMenu } from './message-menu'
import { readersSheet } from './readers'
import { ME, openTestChat, said } from './rows/rows.fixture'
import { offer } from '../core/app'
import { $, $$ } from '../core/dom'
import { html, nodes } from '../core/markup'
import { S } from '../core/state'

const emit = vi.fn()
const pendingMenu = vi.fn()
const uploadMenu = vi.fn()

function open(type: Chat['type'], chat: Partial<Chat> = {}, writable = true): void {
  openTestChat(type)
  Object.assign(S.activeChat!, chat)
  S.pinIds = new Set()
  S.socket = { emit, connected: true } as unknown as typeof S.socket
  offer({
    isSecret: () => !!chat.secret,
    E2EE_REQUIRED: one => one?.type !== 'channel',
    E2EE_MEDIA_TYPES: new Set(['image', 'voice']),
    pendingMenu,
    uploadMenu,
  })
  document.body.replaceChildren(
    nodes(html`
      ${
        writable &&
        html`
          <div id="composer"><textarea id="msgInput"></textarea></div>
        `
      }
    `),
  )
}
beforeEach(() => vi.clearAllMocks())

const rowsFor = (fields: Partial<Message>): string => {
  const message = said(fields)
  S.messages = [message]
  msgMenu(message.id)
  return $$('#ctxOverlay [role="menuitem"]')
    .map(row => row.textContent)
    .join('، ')
}

const mine = { sender_id: ME }
test.each<[string, Chat['type'], Partial<Chat>, boolean, Partial<Message>, string]>([
  ['somebody’s text', 'private', {}, true, {}, 'پاسخ، کپی، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، گزارش، حذف'],
  [
    'an own photo whose key is here',
    'private',
    {},
    true,
    { ...mine, type: 'image', text: 'x', _enc: true, _dec: true, _encFile: { fk: 'a', fiv: 'b' } },
    'پاسخ، کپی، ویرایش توضیح، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، حذف',
  ],
  [
    'an own GIF from the panel, whose caption would lock it',
    'private',
    {},
    true,
    { ...mine, type: 'image', text: '', file_path: '/gifs/hello.svg' },
    'پاسخ، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، حذف',
  ],
  [
    'an own photo in a channel',
    'channel',
    { my_role: 'owner' },
    true,
    { ...mine, type: 'image', text: '', file_path: '/uploads/a.jpg' },
    'پاسخ، ویرایش توضیح، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، حذف',
  ],
  [
    'an own text that doesn’t open here',
    'private',
    {},
    true,
    { ...mine, _enc: true },
    'پاسخ، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، حذف',
  ],
  [
    'an own read text in a public group',
    'group',
    { username: 'kooh' },
    true,
    { ...mine, read: 1 },
    'پاسخ، کپی، ویرایش، سنجاق، فوروارد، کپی لینک، دیده‌شده توسط…، انتخاب، ستاره‌دار کردن، حذف',
  ],
  [
    'somebody’s words that one has forwarded',
    'saved',
    {},
    true,
    { ...mine, forward_from: 'رضا' },
    'پاسخ، کپی، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، حذف',
  ],
  [
    'a post for its reader',
    'channel',
    { my_role: 'member' },
    false,
    {},
    'کپی، سنجاق، فوروارد، انتخاب، ستاره‌دار کردن، گزارش',
  ],
  [
    'a text in a secret chat',
    'private',
    { secret: 1 },
    true,
    { _enc: true, _secretOk: true },
    'پاسخ، کپی، انتخاب، گزارش، حذف',
  ],
  ['a one-time photo', 'private', {}, true, { type: 'image', view_ttl: -1 }, 'پاسخ، همین حالا پاک کن'],
])('the menu of %s', (_, type, chat, writable, message, rows) => {
  open(type, chat, writable)
  expect(rowsFor(message)).toBe(rows)
})

test('what the server doesn’t have yet has menus of its own', () => {
  open('private')
  expect([rowsFor({ id: -5, pending: true, cid: 'c' }), rowsFor({ id: -6, pending: true })]).toEqual(['', ''])
  expect([pendingMenu.mock.calls.length, uploadMenu.mock.calls.length]).toEqual([1, 1])
})

test.each<[string, Chat['type'], Partial<Chat>, number[], 'ticked' | 'not ticked' | 'no box', boolean]>([
  ['own messages, for both', 'private', { title: '' }, [ME], 'ticked', true],
  ['own messages, for oneself', 'private', {}, [ME], 'not ticked', false],
  ['others’ messages among them', 'group', {}, [ME, 9], 'no box', false],
  ['notes to oneself', 'saved', {}, [ME], 'no box', false],
  ['posts', 'channel', { my_role: 'admin' }, [9, 9], 'no box', true],
])('deleting %s', async (_, type, chat, senders, box, for_everyone) => {
  open(type, chat)
  S.messages = senders.map(sender_id => said({ sender_id }))
  const deleted = confirmDeleteMsgs(S.messages)
  const tick = $<HTMLInputElement>('.sheet input')
  expect(!!tick).toBe(box !== 'no box')
  if (box === 'ticked') tick!.click()
  $('.sheet [data-yes]')!.click()
  expect(await deleted).toBe(true)
  await vi.waitFor(() =>
    expect(emit.mock.calls).toEqual(
      S.messages.map(({ id }) => ['message:delete', { id, for_everyone }, expect.any(Function)]),
    ),
  )
  await deletions.drop(...S.messages.map(({ id }) => id))
})

test('nothing is deleted once another chat is open, nor in a channel by its reader', async () => {
  open('private')
  S.messages = [said(mine)]
  const deleted = confirmDeleteMsgs(S.messages)
  S.activeChat = { id: 6, type: 'private', title: '' }
  $('.sheet [data-yes]')!.click()
  expect(await deleted).toBe(false)
  open('channel')
  S.messages = [said()]
  expect([await confirmDeleteMsgs(S.messages), emit.mock.calls]).toEqual([false, []])
})

test('one-time media that an earlier tap has burned is gone, though that tap’s answer got lost', async () => {
  open('private')
  offer({ refreshChats: async () => undefined })
  vi.stubGlobal('fetch', async () => Response.json({ error: 'پیام پیدا نشد' }, { status: 400 }))
  rowsFor({ type: 'image', view_ttl: -1 })
  // The menu takes no tap in its first moment.
  await vi.waitFor(() => {
    $('#ctxOverlay .danger')?.click()
    expect($('.toast')?.textContent).toBe('پاک شد')
  })
  vi.unstubAllGlobals()
})

test('who has read a message is told only to somebody who still waits for it', async () => {
  let answer: (() => void) | undefined
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(resolve => {
        answer = () => resolve(Response.json({ readers: [] }))
      }),
  )
  for (const left of [true, false]) {
    open('group')
    answer = undefined
    const asked = readersSheet(said(mine))
    await vi.waitFor(() => answer!())
    if (left) S.activeChat = null
    await asked
    expect(!!$('.sheet'), left ? 'gone on' : 'waiting').toBe(!left)
  }
  vi.unstubAllGlobals()
})
