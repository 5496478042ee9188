import { expect, test } from 'vitest'
import { learn, newestOf, NOTHING, soundThread, type Fact, type Thread } from './known'
import type { Message } from '../types'

const message = (id: number, text = ''): Message => ({
  id,
  chat_id: 3,
  sender_id: 1,
  created_at: 1,
  type: 'text',
  text,
})
const page = (from: number, to: number, ...ids: number[]): Fact => ({ from, to, list: ids.map(id => message(id)) })
const told = (...facts: Fact[]): Thread => facts.reduce(learn, NOTHING)
const says = ({ list, whole }: Thread): string =>
  `${list.map(({ id, text }) => id + text).join(' ')} | ${whole.map(range => range.join('–')).join(' ')}`

test.each<[string, Fact[], string]>([
  ['a page and a live message', [page(0, 9, 4, 7, 9), page(10, 12, 12)], '4 7 9 12 | 0–12'],
  ['missed messages leave a gap, and a page closes it', [page(0, 9, 9), page(20, 20, 20)], '9 20 | 0–9 20–20'],
  ['', [page(0, 9, 9), page(20, 20, 20), page(10, 20, 12, 15, 20)], '9 12 15 20 | 0–20'],
  ['what a page leaves out was deleted', [page(0, 9, 4, 7, 9), page(5, 9, 9)], '4 9 | 0–9'],
  [
    'a late answer, and after it again what was learned since',
    [page(0, 9, 4, 9), old => (old.id === 4 ? null : old), page(0, 9, 4, 9), old => (old.id === 4 ? null : old)],
    '9 | 0–9',
  ],
  ['an edit', [page(0, 9, 4, 9), old => (old.id === 9 ? { ...old, text: 'x' } : old)], '4 9x | 0–9'],
  ['a cleared history', [page(0, 9, 4, 9), page(0, 9), page(10, 11, 11)], '11 | 0–11'],
  ['the list says that nothing lies between', [page(0, 9, 9), page(20, 20, 20), { from: 9, to: 20 }], '9 20 | 0–20'],
])('%s', (_, facts, known) => expect(says(told(...facts))).toBe(known))

test('what says nothing new changes nothing, and an unchanged record stays the same object', () => {
  const known = told(page(0, 9, 4, 9))
  expect(learn(known, page(0, 9, 4, 9))).toBe(known)
  expect(learn(known, old => old)).toBe(known)
  expect(learn(known, page(0, 12, 4, 12)).list[0]).toBe(known.list[0])
})

test('only the newest stay on the device, and nothing is claimed of what went', () => {
  expect(says(newestOf(told(page(0, 9, 2, 4, 9), page(20, 30, 22, 30)), 3))).toBe('9 22 30 | 9–9 20–30')
})

test.each<[string, unknown, string]>([
  ['an older form', { uid: 7, list: [message(3), message(5)] }, '3 5 | 3–5'],
  ['another account’s', { uid: 8, list: [message(3)], whole: [[0, 3]] }, ' | '],
  [
    'rubbish',
    { uid: 7, list: [null, message(5), 'x', { id: -2 }, message(3), message(5)], whole: [[1], ['a', 2], [0, 5]] },
    '3 5 | 0–5',
  ],
  ['nothing', undefined, ' | '],
  ['a text', 'x', ' | '],
])('a stored record that is %s', (_, record, known) => expect(says(soundThread(record, 7))).toBe(known))

test('what an older build has stored can be drawn: the server said null wherever it had no value', () => {
  const record = { uid: 7, list: [{ ...message(3), text: null, reactions: null }] }
  expect(soundThread(record, 7).list).toEqual([message(3)])
})
