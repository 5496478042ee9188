import { beforeEach, expect, test, vi } from 'vitest'
import { forgetRings, isStranger, noteRefusal, unheard } from './unheard'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { play } from '../../../tests/helpers/others'

let room = 0
let by = 0
const MINUTE = 60_000

beforeEach(() => {
  vi.useFakeTimers()
  by++
  S.contacts = []
  S.chats = [{ id: 7, type: 'private', title: 'رضا', peer_id: by }]
  play(app, { isSecretChat: () => false, hasWrittenIn: async () => false })
})

/** One ring after the other, each this long; what the last of them came to. */
async function rings(times: number, ms: number, refuse?: boolean, group?: boolean): Promise<string | undefined> {
  let heard: string | undefined
  for (let ring = 0; ring < times; ring++) {
    heard = unheard(by, `room ${++room}`, group)
    await vi.advanceTimersByTimeAsync(ms)
    if (refuse && !heard) noteRefusal(by)
  }
  return heard
}

test('a stranger who is refused each time is heard three times, also by way of groups', async () => {
  expect(await rings(3, 500, true)).toBeUndefined()
  expect(isStranger(by)).toBe(true)
  expect(await rings(1, 500, true, true)).toBe('refused')
  vi.advanceTimersByTime(20 * MINUTE)
  expect(await rings(1, 500)).toBe('refused')
  vi.advanceTimersByTime(10 * MINUTE)
  expect(await rings(1, 500)).toBeUndefined()
})

test('one who hangs up at once, again and again, doesn’t learn by it whether the app is open', async () => {
  expect(await rings(4, 500)).toBe('ignored')
  vi.advanceTimersByTime(2 * MINUTE)
  expect(await rings(1, 500)).toBeUndefined()
})

test('whoever rings on because nobody answers is heard each time', async () => {
  expect(await rings(20, 45_000)).toBeUndefined()
})

test('whoever is answered is heard again, however often they ring', async () => {
  for (let call = 0; call < 5; call++) {
    expect(await rings(3, 500)).toBeUndefined()
    forgetRings(by)
  }
})

test.each([
  ['whom one has written to', () => play(app, { hasWrittenIn: async () => true })],
  ['who is a contact', () => (S.contacts = [{ name: 'رضا', user: { id: by } as never }])],
])('somebody %s is heard though they were refused, but not without end', async (_, known) => {
  known()
  expect(await rings(8, 1000, true)).toBeUndefined()
  expect(isStranger(by)).toBe(false)
  expect(await rings(1, 1000, true)).toBe('refused')
  vi.advanceTimersByTime(2 * MINUTE)
  expect(await rings(1, 1000)).toBeUndefined()
})

test('the same ring that comes again after a break stays what it was', () => {
  for (let time = 0; time < 5; time++) expect(unheard(by, 'same')).toBeUndefined()
  noteRefusal(by)
  expect(unheard(by, 'same')).toBe('refused')
})
