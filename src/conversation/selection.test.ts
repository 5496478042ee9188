import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from './types'
import { forwardManySheet } from './forward'
import { bulkCopy, enterSelect, exitSelect, toggleSelect } from './selection'
import { bindRows } from './rows/bind'
import { openTestChat, said } from './rows/rows.fixture'
import { threadMarkup } from './rows/thread-markup'
import { offer } from '../core/app'
import { $, $$ } from '../core/dom'
import { html, nodes } from '../core/markup'
import { S } from '../core/state'

const e2eeForward = vi.fn()
const openChat = vi.fn()

function draw(...messages: Message[]): Message[] {
  S.messages = messages
  document.body.replaceChildren(
    nodes(html`
      <div id="chatView">
        <header id="chatHead"></header>
        <div id="messages">${threadMarkup(messages)}</div>
        <div id="composerWrap">
          <div id="composer"><textarea id="msgInput"></textarea></div>
        </div>
      </div>
    `),
  )
  bindRows(document)
  return messages
}

beforeEach(() => {
  openTestChat()
  e2eeForward.mockReset()
  offer({ closeChatSearch: () => false, e2eeForward, openChat, chatIcon: () => html``, previewText: () => 'در یک خط' })
})

const chosen = (): number[] => $$('.msg.selected').map(row => Number(row.dataset.id))
const press = (key: string): void => {
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
}

test('taps choose, whatever they land on; the last one left ends it and gives everything back', () => {
  const [first, second] = draw(said({ text: 'https://vesk.example' }), said())
  enterSelect(first!.id)
  $('.msg-link')!.click()
  expect(S.selectMode, 'the only one was taken back').toBe(false)
  enterSelect(first!.id)
  $(`#msg-${second!.id} .text`)!.click()
  expect([chosen(), $('#selectBar b')!.textContent, $<HTMLButtonElement>('[data-do="reply"]')!.disabled]).toEqual([
    [first!.id, second!.id],
    '۲ انتخاب‌شده',
    true,
  ])
  exitSelect()
  expect([chosen(), $('#selectBar'), $('#selectActions'), $('#chatHead')!.inert, $('.selecting')]).toEqual([
    [],
    null,
    null,
    false,
    null,
  ])
})

test('what can’t be chosen says why', () => {
  const [stored, once, unsent] = draw(said(), said({ type: 'image', view_ttl: -1 }), said({ id: -4, pending: true }))
  enterSelect(stored!.id)
  const says = [once!, unsent!].map(({ id }) => {
    toggleSelect(id)
    return $('.toast')!.textContent
  })
  expect(says).toEqual(['رسانهٔ یک‌بارمصرف قابل انتخاب نیست', 'پیامی که هنوز فرستاده نشده قابل انتخاب نیست'])
  expect(chosen()).toEqual([stored!.id])
})

test('the keyboard moves to a message and chooses it', () => {
  const [first, second, third] = draw(said(), said(), said())
  enterSelect(third!.id)
  press('ArrowUp')
  press('ArrowUp')
  press(' ')
  expect(chosen()).toEqual([first!.id, third!.id])
  expect([document.activeElement!.id, document.activeElement!.getAttribute('aria-checked')]).toEqual([
    `msg-${first!.id}`,
    'true',
  ])
  expect(second!.id).not.toBe(first!.id)
})

test('copies are in the order of the thread; what has no words to copy gives its line', async () => {
  const [first, sealed, last] = draw(said({ text: 'یک' }), said({ _enc: true, text: 'قفل' }), said({ text: 'سه' }))
  enterSelect(last!.id)
  toggleSelect(sealed!.id)
  toggleSelect(first!.id)
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await bulkCopy()
  expect(writeText).toHaveBeenCalledWith('یک\nدر یک خط\nسه')
  expect(S.selectMode).toBe(false)
})

test('a refused message holds up no other, and the sum is true', async () => {
  const messages = draw(
    said(),
    said({ type: 'poll', poll: { question: '', options: [], my_votes: [], total_voters: 0, multiple: false } }),
    said(),
  )
  e2eeForward.mockImplementation(async (_, message: Message) =>
    message.type === 'poll' ? 'نظرسنجی قابل فوروارد نیست' : '',
  )
  offer({ forwardManySheet: async (...given) => forwardManySheet(...given) })
  enterSelect()
  for (const { id } of messages.toReversed()) toggleSelect(id)
  $('[data-do="forward"]')!.click()
  $('[data-target]')!.click()
  await vi.waitFor(() => expect($('.toast')!.textContent).toBe('۲ از ۳ پیام فوروارد شد — نظرسنجی قابل فوروارد نیست'))
  expect(e2eeForward.mock.calls.map(([, message]) => message as Message)).toEqual(messages)
  expect(openChat, 'it is open already').not.toHaveBeenCalled()
})
