import { expect, test, vi } from 'vitest'
import { announce } from '../../core/announce'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { S, type User } from '../../core/state'
import { lookForUpdate, watchForUpdates } from './offer'
import { play } from '../../../tests/helpers/others'

test('whoever looks at a closed section sees it open by itself; nobody else asks for that', async () => {
  vi.useFakeTimers()
  const closed = { maint_sections: ['store'] }
  const asked = vi.fn(async () => Response.json(closed))
  const opened = vi.fn()
  vi.stubGlobal('fetch', asked)
  play(app, { switchTab: opened, THEMES: {}, voiceRec: {}, videoRec: {} })
  announce({ sections: { store: { draw: vi.fn(), maintained: ['store', 'فروشگاه'] } } })
  Object.assign(S, { me: { id: 1, role: 'user' } as User, tab: 'home', maintSections: ['store'], hiddenSections: [] })
  watchForUpdates()
  await vi.advanceTimersByTimeAsync(120_000)
  expect(asked).not.toHaveBeenCalled()
  S.tab = 'store'
  await vi.advanceTimersByTimeAsync(60_000)
  expect([asked.mock.calls.length, opened.mock.calls]).toEqual([1, []])
  closed.maint_sections = []
  await vi.advanceTimersByTimeAsync(180_000)
  expect([asked.mock.calls.length, opened.mock.calls]).toEqual([2, [['store']]])
})

test('a room that the server no longer has makes the page look for the newer build at once', async () => {
  const asked = vi.fn(async () => Response.json({ client_build: '9.1' }))
  vi.stubGlobal('fetch', asked)
  play(app, { THEMES: {}, inCall: () => false, voiceRec: {}, videoRec: {}, _uploads: new Map() })
  S.tab = 'home'
  watchForUpdates()
  dispatchEvent(new Event('vite:preloadError'))
  await vi.waitFor(() => expect(S.clientBuild).toBe('9.1'))
})

test('whoever asks for an update while the app is asking hears the same answer', async () => {
  let answer!: (given: Response) => void
  const asked = vi.fn(
    () =>
      new Promise<Response>(resolve => {
        answer = resolve
      }),
  )
  vi.stubGlobal('fetch', asked)
  const both = [lookForUpdate(), lookForUpdate()]
  answer(Response.json({}))
  await Promise.all(both)
  expect([asked.mock.calls.length, $('.toast')!.textContent]).toEqual([
    1,
    expect.stringContaining('آخرین نسخه را داری'),
  ])
})

test('whoever asks for an update hears that there is none, but not of a server that nobody has reached', async () => {
  S.clientBuild = ''
  vi.stubGlobal(
    'fetch',
    vi.fn<typeof fetch>().mockRejectedValueOnce(new TypeError('no network')).mockResolvedValueOnce(Response.json({})),
  )
  await lookForUpdate()
  expect($('.toast')!.textContent).toContain('به سرور نرسیدیم')
  await lookForUpdate()
  expect($('.toast')!.textContent).toContain('آخرین نسخه را داری')
})
