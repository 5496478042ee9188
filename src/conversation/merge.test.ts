import { expect, test } from 'vitest'
import { mergeNewest, upToDate, type Circumstances, type NewestPage, type Shown } from './merge'
import type { Message } from './types'

const stored = (...ids: number[]): Message[] => ids.map(id => ({ id }) as Message)
const run = (from: number, to: number): Message[] => stored(...Array.from({ length: to - from + 1 }, (_, at) => from + at))
const shown = (messages: Message[], more: Partial<Shown> = {}): Shown => ({ messages, oldestId: messages[0]?.id ?? null, allLoaded: false, ...more })
const span = ({ messages }: Shown): string => messages.map(({ id }) => id).join()
const ids = (...parts: Message[][]): string => parts.flat().map(({ id }) => id).join()

const page = (from: number, to: number): NewestPage => ({ messages: run(from, to), full: to - from === 49 })
const at = (startMax: number, more: Partial<Circumstances> = {}): Circumstances => ({ startMax, ...more })

test('the newest page takes over what it knows, and nothing that it cannot know is lost', () => {
  const unsent = [{ id: -1, pending: true, cid: 'landed' }, { id: -2, pending: true, upCid: 'file' }, { id: -3, pending: true, cid: 'waits' }] as Message[]
  const answer = run(101, 149)
  answer[3]!.client_id = 'landed'
  answer[4]!.client_id = 'file'
  // 99 has been deleted, 150 came over the link while the answer was on its way.
  const next = mergeNewest(shown([...stored(99, 101, 150), ...unsent]), { messages: answer }, at(101))
  expect(span(next)).toBe(ids(answer, stored(150, -3)))
  expect(next).toMatchObject({ oldestId: 101, allLoaded: true, aroundMode: false })
})

test.each([
  ['a catch-up keeps the pages above', shown(run(1, 120)), page(81, 130), at(120, { catchUp: true }), ids(run(1, 130)), { oldestId: 1, allLoaded: false }],
  ['… and that there is nothing above them', shown(run(1, 120), { allLoaded: true }), page(81, 130), at(120, { catchUp: true }), ids(run(1, 130)), { allLoaded: true }],
  ['… unless they came from the device', shown(run(71, 120), { allLoaded: true }), page(81, 130), at(120, { catchUp: true, wasCopied: true }), ids(run(71, 130)), { allLoaded: false }],
  ['too much has come for somebody at the end', shown(run(1, 120)), page(201, 250), at(120, { catchUp: true }), ids(run(201, 250)), { oldestId: 201, aroundMode: false }],
  ['… and for somebody in the past, who stays there', shown(run(1, 120)), page(201, 250), at(120, { catchUp: true, hold: true }), ids(run(1, 120)), { aroundMode: true }],
  ['the copy is shorter than the thread was', shown(run(1, 8)), { messages: run(1, 5), copied: true }, at(8), ids(run(1, 8)), { allLoaded: true }],
  ['what waited below the past joins', shown(run(1, 50), { aroundMode: true, aroundLive: stored(152, 151) }), page(101, 150), at(50), ids(run(101, 152)), { aroundMode: false, aroundLive: [] }],
])('%s', (_, before, answer, circumstances, expected, state) => {
  const next = mergeNewest(before, answer, circumstances)
  expect(span(next)).toBe(expected)
  expect(next).toMatchObject(state)
})

test('a page that was overtaken by receipts and an edit takes nothing of them back', () => {
  const here = [{ id: 1, delivered: 1, read: 1 }, { id: 2, text: 'نو', edited_at: 9 }, { id: 3, text: 'کهنه', edited_at: 8 }] as Message[]
  const answer = [{ id: 1, delivered: 1 }, { id: 2, text: 'کهنه' }, { id: 3, text: 'نو', edited_at: 9 }, { id: 4 }] as Message[]
  expect(upToDate(answer, here)).toEqual([{ id: 1, delivered: 1, read: 1 }, { id: 2, text: 'نو', edited_at: 9 }, { id: 3, text: 'نو', edited_at: 9 }, { id: 4 }])
})
