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
  vi.stubGlobal('fetch', async (address: string) => {
    if (blocked && !address.startsWith(MIRROR)) throw new TypeError('blocked')
    return new Response('{}', { headers: { 'content-type': 'application/json' } })
  })
  const [{ app }, { announce }, { init }] = await Promise.all([
    import('../app'),
    import('../announce'),
    import('./boot'),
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
  blocked = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect($('#cbAlt')).toBeNull()
})
