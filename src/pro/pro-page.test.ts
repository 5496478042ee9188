import { expect, test, vi } from 'vitest'
import { $ } from '../core/dom'
import { GUEST_ME, S } from '../core/state'
import { openProPage } from './pro-page'
import { proRemember } from './status'

test('the paid tier\'s page opens with what is known while the server is silent', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.stubGlobal('fetch', () => new Promise(() => { /* packets vanish */ }))
  Object.assign(S, { me: { ...GUEST_ME, id: 7, role: 'user' }, guest: false })
  proRemember({ on: true })
  void openProPage()
  await vi.advanceTimersByTimeAsync(2000)
  expect($('.pro-hero')).not.toBeNull()
  vi.useRealTimers()
})
