import { afterEach, expect, test, vi } from 'vitest'
import { playOthers } from '../../../tests/helpers/others'
import type { AppConfig } from '../config'
import { $ } from '../dom'

const MIRROR = 'https://mirror.example'
vi.mock('../net/copies', () => ({
  snapGet: async () => ({ v: { app_name: 'Vesk', access_origins: [MIRROR] } as Partial<AppConfig>, at: 1 }),
  snapPut: async () => true,
}))
afterEach(() => vi.useRealTimers())

test('a guest whose address is blocked is offered another one within a minute, until the server answers', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('isSecureContext', true)
  let blocked = true
  let looks = 0
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.startsWith(MIRROR)) looks++
    if (blocked && !address.startsWith(MIRROR)) throw new TypeError('blocked')
    return new Response('{}', { headers: { 'content-type': 'application/json' } })
  })
  const [{ app }, { announce }, { init }, { netSilent }] = await Promise.all([
    import('../app'),
    import('../announce'),
    import('./boot'),
    import('../net/status'),
  ])
  playOthers(app)
  announce({
    sections: {
      home: {
        draw: view => {
          view.append(Object.assign(document.createElement('header'), { className: 'home-bar' }))
        },
      },
    },
  })
  void init()
  await vi.advanceTimersByTimeAsync(60_000)
  expect($('.home-bar')!.textContent).toContain('رفتن به نشانیِ جایگزین')
  // However many requests have failed, it looks at one pace.
  for (let failed = 0; failed < 20; failed++) {
    netSilent()
    await vi.advanceTimersByTimeAsync(100)
  }
  looks = 0
  await vi.advanceTimersByTimeAsync(60_000)
  expect(looks).toBeLessThan(10)
  blocked = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect($('#cbAlt')).toBeNull()
})
