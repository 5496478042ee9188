import { beforeEach, expect, test, vi } from 'vitest'
import { msgMenu } from './message-menu'
import { openTestChat, said } from './rows/rows.fixture'
import { appendMsg, bringTo, drawStretch, renderMessages } from './thread'
import type { Message } from './types'
import { offer } from '../core/app'
import { $, $$, appRoot } from '../core/dom'
import { nodes, html } from '../core/markup'
import { S } from '../core/state'

const DAY = 86_400

beforeEach(() => {
  openTestChat()
  offer({
    renderPendingBubbles: async () => {
      /* none wait */
    },
    renderMessages,
  })
  appRoot.replaceChildren(
    nodes(html`
      <div id="messages">
        <div></div>
        <div class="thread-rows"></div>
      </div>
    `),
  )
})

/** The thread as its lines say it: messages by id, albums in brackets, days and the unread line by signs. */
function lines(): string {
  return $$('.stretch > *')
    .map(block =>
      block.id === 'unreadSep'
        ? '!'
        : block.matches('.day-line')
          ? '#'
          : block.matches('.album')
            ? `[${[...block.children].map(tile => tile.id.slice(4)).join(' ')}]`
            : block.id.slice(4),
    )
    .join(' ')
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
  ['an album lies across the edge', (at: number) => (at > 0 && at < 5 ? { type: 'image' as const, text: '' } : {})],
  [
    'the unread line moves up',
    () => {
      S.unreadFrom = 1
      return {}
    },
  ],
])('rows put on top look as if all had been drawn at once: %s', (_, fields) => {
  const all = numbered(6, fields)
  S.messages = all.slice(3)
  renderMessages()
  S.messages = all
  drawStretch(0, 3)
  whole()
})

const stored = (): Message[] => S.messages.filter(({ id }) => id > 0)

test.each<[string, (all: Message[]) => Message[], string]>([
  ['nothing new', all => all, '# 1 2 3 4 -5'],
  [
    'more above and below',
    all => [said({ id: 0.5 }), ...all, said({ id: 9 })].map(message => ({ ...message, created_at: 1_760_000_000 })),
    '# 0.5 1 2 3 4 9 -5',
  ],
  [
    'in between, twice',
    all => [
      ...all.slice(0, 1),
      said({ id: 1.5, created_at: 1_760_000_000 }),
      ...all.slice(1, 3),
      said({ id: 3.5, created_at: 1_760_000_003 }),
      ...all.slice(3),
    ],
    '# 1 1.5 2 3 3.5 4 -5',
  ],
  ['deleted ones', all => [all[0]!, all[3]!], '# 1 4 -5'],
  ['all deleted', () => [], '# -5'],
])('the thread is brought to what is known, above what is still unsent: %s', (_, next, shown) => {
  vi.spyOn(Element.prototype, 'animate').mockReturnValue({} as Animation)
  bringTo(numbered(4))
  appendMsg(said({ id: -5, pending: true, created_at: 1_760_000_004 }))
  bringTo(next(stored()))
  expect(whole()).toBe(shown)
})

test('what waits stands in the order in which it was sent, whichever is brought back first', () => {
  bringTo(numbered(2))
  for (const [id, created_at] of [
    [-7, 1_760_000_020],
    [-8, 1_760_000_020],
    [-6, 1_760_000_010],
    [-9, 1_760_000_030],
  ] as const)
    appendMsg(said({ id, pending: true, created_at }))
  expect([lines(), S.messages.map(({ id }) => id)]).toEqual(['# 1 2 -6 -7 -8 -9', [1, 2, -6, -7, -8, -9]])
})

test('a catch-up redraws what changed and leaves the other rows alone', () => {
  bringTo(numbered(4))
  const rows = $$('.msg')
  bringTo([
    ...stored()
      .slice(0, 3)
      .map(message => ({ ...message })),
    { ...stored()[3]!, text: 'ویراسته', edited_at: 5 },
  ])
  expect($$('.msg').map((row, at) => row === rows[at])).toEqual([true, true, true, false])
})

test('a post whose views rise keeps its row; whoever takes another name has it in quotes, too', () => {
  const all = [said({ id: 1, views: 1, sender_name: 'رضا' }), said({ id: 2, reply_to: 1, reply_sender: 'رضا' })]
  S.activeChat!.type = 'channel'
  bringTo(all)
  const rows = $$('.msg')
  bringTo([{ ...all[0]!, views: 7 }, all[1]!])
  expect([$$('.msg'), $('.views-count')!.textContent]).toEqual([rows, '۷'])
  bringTo([{ ...all[0]!, sender_name: 'رضا ۲' }, all[1]!])
  expect($('.quote b')!.textContent).toBe('رضا ۲')
})

test('a bubble whose message has come keeps its row; one that others overtook gives way', () => {
  bringTo(numbered(2))
  for (const id of [-5, -6]) appendMsg(said({ id, cid: `c${id}`, pending: true, created_at: 1_760_000_003 }))
  const [bubble] = $$('#msg--5')
  bringTo([...stored(), said({ id: 8, client_id: 'c-5', created_at: 1_760_000_003 })])
  expect($('#msg-8')).not.toBeNull()
  expect(whole()).toBe('# 1 2 8 -6')
  expect(bubble!.id).toBe('msg-8')
})

test('the menu of a message goes with it', () => {
  const all = numbered(3)
  bringTo(all)
  msgMenu(2)
  bringTo(all.slice(1))
  expect($('#ctxOverlay')).not.toBeNull()
  bringTo([all[2]!])
  expect($('#ctxOverlay')).toBeNull()
})

test('when all that stood there goes as something new comes, no card of an empty chat stays above it', () => {
  const [old, fresh] = numbered(2)
  bringTo([old!])
  bringTo([fresh!])
  expect([$('.chat-empty'), lines()]).toEqual([null, '# 2'])
})
