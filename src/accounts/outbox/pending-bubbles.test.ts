import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { html, nodes } from '../../core/markup'
import { offWipe } from '../../core/net/offline'
import { S } from '../../core/state'
import { group, me, threadOf } from '../chat.fixture'
import { outboxAdd, outboxFail } from './outbox'
import { outboxAll } from './outbox-list'
import { renderPendingBubbles } from './pending-bubbles'
import { pendingMenu } from './pending-menu'
import type { Message } from '../../conversation/types'
import { play } from '../../../tests/helpers/others'

const row = (id: number, fields: object = {}): Message => ({
  id,
  chat_id: 3,
  sender_id: me.id,
  created_at: 1,
  type: 'text',
  text: `${id}`,
  ...fields,
})
const ids = (): number[] => S.messages.map(message => message.id)
const field = (): HTMLTextAreaElement => $<HTMLTextAreaElement>('#msgInput')!

beforeEach(async () => {
  await offWipe(me.id)
  document.body.replaceChildren(
    nodes(html`
      <div id="messages"></div>
      <textarea id="msgInput"></textarea>
    `),
  )
  Object.assign(S, { me, activeChat: group, messages: [], socket: null })
  play(app, { ...threadOf(S), scrollToBottom: vi.fn() })
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
})

test('the queue is drawn below the thread: once, with a readable quote, a sticker’s picture and the refusal', async () => {
  S.messages = [row(1, { sender_name: 'علی' }), row(2, { enc: 1, text: 'sealed' })]
  const add = (cid: string, payload: object, words = ''): Promise<unknown> =>
    outboxAdd({ chat_id: 3, type: 'text', cid, ...payload }, words)
  await add('a', { enc: 1, body: 'x', keys: [], reply_to: 1, file_path: '/uploads/sealed' }, 'جواب')
  await add('b', { reply_to: 2, file_path: '/stickers/a.webp' })
  await add('c', { reply_to: 99 }, 'سه')
  await outboxAdd({ chat_id: 4, type: 'text', cid: 'elsewhere' })
  await Promise.all([renderPendingBubbles(), renderPendingBubbles()])
  await outboxFail('c', 'نشد')
  expect(S.messages.slice(2)).toMatchObject([
    { cid: 'a', text: 'جواب', reply_sender: 'علی', reply_text: '1', file_path: '' },
    { cid: 'b', reply_text: '', file_path: '/stickers/a.webp' },
    { cid: 'c', reply_sender: 'پیام', failed: 'نشد' },
  ])
  expect(new Set(ids()).size).toBe(5)
})

test.each([
  ['', 'حرف'],
  [' ', 'حرف'],
  ['نیمه', 'نیمه\nحرف'],
])('words taken back join what is in the field: "%s"', async (typed, after) => {
  await outboxAdd({ chat_id: 3, type: 'text', cid: 'a' }, 'حرف')
  await vi.waitFor(() => expect(S.messages).toHaveLength(1))
  field().value = typed
  const heard = vi.fn()
  field().oninput = heard
  await pendingMenu(S.messages[0]!, { x: 1, y: 1 })
  expect($$('.ctx-row').map(each => each.textContent)).toEqual(['✏️ برگرداندن به نوار نوشتن', 'لغوِ ارسال'])
  $$('.ctx-row')[0]!.click()
  await vi.waitFor(() => expect(field().value).toBe(after))
  expect([S.messages, await outboxAll(), heard.mock.calls.length]).toEqual([[], [], 1])
})

test('words taken back join the draft, not the message that is being edited', async () => {
  await outboxAdd({ chat_id: 3, type: 'text', cid: 'a' }, 'حرف')
  await vi.waitFor(() => expect(S.messages).toHaveLength(1))
  field().value = 'پیام قدیمی'
  S.editMsg = row(1)
  app.clearEdit = () => {
    S.editMsg = null
    field().value = 'پیش‌نویس'
  }
  await pendingMenu(S.messages[0]!)
  $$('.ctx-row')[0]!.click()
  await vi.waitFor(() => expect(field().value).toBe('پیش‌نویس\nحرف'))
})

test('their chat left meanwhile, they join a draft that a full device has refused to store', async () => {
  const keepDraft = vi.fn()
  play(app, { draftKeyOf: String, draftOf: () => 'پیش‌نویس', keepDraft })
  await outboxAdd({ chat_id: 3, type: 'text', cid: 'a' }, 'حرف')
  await vi.waitFor(() => expect(S.messages).toHaveLength(1))
  await pendingMenu(S.messages[0]!)
  S.activeChat = null
  $$('.ctx-row')[0]!.click()
  await vi.waitFor(() => expect(keepDraft.mock.calls).toEqual([['3', 'پیش‌نویس\nحرف']]))
})

test('a refused message offers another try', async () => {
  await outboxAdd({ chat_id: 3, type: 'text', cid: 'a' }, 'حرف')
  await vi.waitFor(() => expect(S.messages).toHaveLength(1))
  await outboxFail('a', 'نشد')
  await pendingMenu(S.messages[0]!)
  expect($$('.ctx-row').map(each => each.textContent)).toEqual(['ارسالِ دوباره', '✏️ برگرداندن به نوار نوشتن', 'حذف'])
  $$('.ctx-row')[0]!.click()
  await vi.waitFor(() => expect(S.messages[0]!.failed).toBe(''))
  expect((await outboxAll())[0]!.failed).toBeUndefined()
})

test('where one may no longer write, refused words can at least be copied', async () => {
  field().remove()
  await outboxAdd({ chat_id: 3, type: 'text', cid: 'a' }, 'حرف')
  await vi.waitFor(() => expect(S.messages).toHaveLength(1))
  await outboxFail('a', 'نشد')
  await pendingMenu(S.messages[0]!)
  expect($$('.ctx-row').map(each => each.textContent)).toEqual(['ارسالِ دوباره', 'کپی', 'حذف'])
})
