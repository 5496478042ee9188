import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { S } from '../state'
import { presenceBeacon, wireFocusPresence } from './presence'

const emit = vi.fn()
let focused = true

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(document, 'hasFocus').mockImplementation(() => focused)
  S.socket = { id: 'link-1', emit } as never
  wireFocusPresence()
  focused = true
  dispatchEvent(new Event('focus'))
  emit.mockClear()
})
afterEach(() => {
  vi.useRealTimers()
})

const leave = (): void => {
  focused = false
  dispatchEvent(new Event('blur'))
  vi.runAllTimers()
}
const use = (): void => {
  document.body.dispatchEvent(new Event('mousemove', { bubbles: true }))
}

test('a window left for another one reports away once, and back when it has the focus again', () => {
  leave()
  leave()
  use()
  expect(emit.mock.calls).toEqual([['client:away', { away: true }]])
  focused = true
  dispatchEvent(new Event('focus'))
  expect(emit).toHaveBeenLastCalledWith('client:away', { away: false })
})

test('focus that moves into a frame of this page is no leaving', () => {
  dispatchEvent(new Event('blur'))
  vi.runAllTimers()
  expect(emit).not.toHaveBeenCalled()
})

test('steady use reports at most every 30 seconds', () => {
  vi.advanceTimersByTime(30_000)
  use()
  expect(emit).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  use()
  use()
  expect(emit).toHaveBeenCalledTimes(1)
})

test("the beacon names this page's link, or the server marks every page of the account: as away, never as in front", async () => {
  const sent = vi.fn((_path: string, _body: Blob) => true)
  vi.stubGlobal('navigator', { sendBeacon: sent })
  for (const id of ['link-1', undefined]) {
    S.socket = { id, emit } as never
    presenceBeacon('away')
    presenceBeacon('active')
  }
  vi.unstubAllGlobals()
  expect(await Promise.all(sent.mock.calls.map(async ([path, body]) => [path, await body.text()]))).toEqual([
    ['/api/presence/away', '{"sid":"link-1"}'],
    ['/api/presence/active', '{"sid":"link-1"}'],
    ['/api/presence/away', '{"sid":""}'],
  ])
})
