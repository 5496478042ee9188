import { beforeEach, expect, test } from 'vitest'
import { forgetMessages } from './copies'
import { openTestChat, said } from './rows/rows.fixture'
import { appendMsg, drawStretch, patchThread, renderMessages } from './thread'
import type { Message } from './types'
import { offer } from '../core/app'
import { $$, appRoot } from '../core/dom'
import { nodes, html } from '../core/markup'
import { S } from '../core/state'

const DAY = 86_400

beforeEach(() => {
  openTestChat()
  offer({ renderPendingBubbles: async () => { /* none wait */ }, renderMessages })
  appRoot.replaceChildren(nodes(html`<div id="messages"><div></div><div class="thread-rows"></div></div>`))
})

/** The thread as its lines say it: messages by id, albums in brackets, days and the unread line by signs. */
function lines(): string {
  return $$('.stretch > *').map(block => block.id === 'unreadSep' ? '!' : block.matches('.day-line') ? '#'
    : block.matches('.album') ? `[${[...block.children].map(tile => tile.id.slice(4)).join(' ')}]` : block.id.slice(4)).join(' ')
}

/** What stands there must be what a new drawing would show. */
function whole(): string {
  const look = (): string[] => [lines(), ...$$('.msg').map(row => row.className)]
  const patched = look()
  renderMessages()
  expect(patched).toEqual(look())
  return patched[0]!
}

const numbered = (count: number, fields: (at: number) => Partial<Message> = () => ({})): Message[] =>
  Array.from({ length: count }, (_, at) => said({ id: at + 1, created_at: 1_760_000_000 + at, ...fields(at) }))

test.each([
  ['one day goes on', () => ({})],
  ['a day begins with the old rows', (at: number) => ({ created_at: 1_760_000_000 + (at < 3 ? 0 : DAY) })],
  ['an album lies across the edge', (at: number) => at > 0 && at < 5 ? { type: 'image' as const, text: '' } : {}],
  ['the unread line moves up', () => { S.unreadFrom = 1; return {} }],
])('rows put on top look as if all had been drawn at once: %s', (_, fields) => {
  const all = numbered(6, fields)
  S.messages = all.slice(3)
  renderMessages()
  S.messages = all
  drawStretch(0, 3)
  whole()
})

test('a late message lands where its id belongs, a repeated one nowhere', () => {
  const [first, second, third] = numbered(3) as [Message, Message, Message]
  for (const message of [first, third, said({ id: -5, pending: true, created_at: third.created_at }), second, third]) appendMsg(message)
  expect(whole()).toBe('# 1 2 3 -5')
})

test('a catch-up redraws what changed and leaves the other rows alone', () => {
  const before = numbered(4)
  S.messages = before
  renderMessages()
  const rows = $$('.msg')
  S.messages = [...before.slice(0, 3).map(message => ({ ...message })), { ...before[3]!, text: 'ویراسته', edited_at: 5 }, said({ id: 9, created_at: before[3]!.created_at })]
  expect(patchThread(before)).toBe(true)
  expect($$('.msg').map((row, at) => row === rows[at])).toEqual([true, true, true, false, false])
  expect(whole()).toBe('# 1 2 3 4 9')

  const full = S.messages
  S.messages = full.filter(({ id }) => id !== 2)
  expect(patchThread(full)).toBe(false)
})

test('a message that was deleted while it was being opened stays away', async () => {
  await forgetMessages([90_001], 5)
  appendMsg(said({ id: 90_001 }))
  expect(S.messages).toEqual([])
})
