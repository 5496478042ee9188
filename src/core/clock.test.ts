import { beforeEach, expect, test, vi } from 'vitest'

const DAY = 86_400
const NOW = 1_800_000_000

/** A phone whose clock is wrong by that many seconds; its page has run since it was set, or begins anew. */
const phone = (wrong: number): void => {
  vi.setSystemTime((NOW + wrong) * 1000)
}
const started = (): Promise<typeof import('./clock')> => {
  vi.resetModules()
  return import('./clock')
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  localStorage.clear()
})

test.each([-365 * DAY, -DAY, 0, DAY])(
  'a phone that is wrong by %i seconds knows the right time from the server, after a restart too',
  async wrong => {
    phone(wrong)
    const page = await started()
    page.learnClock(NOW - 50)
    page.learnClock(NOW)
    page.learnClock(NaN)
    expect([page.serverNow(), page.byServer((NOW + wrong - 60) * 1000)]).toEqual([NOW, NOW - 60])
    expect((await started()).serverNow()).toBe(NOW)
  },
)

test.each([-DAY, DAY])(
  'when a phone that is wrong by %i seconds is put right, nothing ends too early, and the server’s next word counts',
  async wrong => {
    phone(wrong)
    const page = await started()
    page.learnClock(NOW)
    phone(0)
    for (const now of [page.serverNow(), (await started()).serverNow()]) expect(now).toBe(NOW)
    // Nor does a day without the server make it yesterday again.
    phone(1.5 * DAY)
    expect((await started()).serverNow()).toBe(NOW + 1.5 * DAY)
    phone(0)
    page.learnClock(NOW)
    expect(page.serverNow()).toBe(NOW)
  },
)

test.each([
  ['its page runs', false],
  ['the app is closed', true],
])('a phone that was put forward by 90 seconds while %s shows what lasts a minute', async (_, closed) => {
  phone(0)
  let page = await started()
  page.learnClock(NOW)
  phone(90)
  if (closed) page = await started()
  page.learnClock(NOW)
  expect(Math.round(page.serverNow())).toBe(NOW)
})

test('a message or an answer that takes minutes to come doesn’t set the time back, unless the phone’s clock was set meanwhile', async () => {
  phone(0)
  const page = await started()
  page.learnClock(NOW)
  page.learnClock(NOW - 600)
  expect(page.serverNow()).toBe(NOW)
  phone(DAY)
  page.learnClock(NOW)
  expect(page.serverNow()).toBe(NOW)
})
