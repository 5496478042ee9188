import { expect, test, vi } from 'vitest'
import { sendLocation } from './place'
import { $ } from '../../core/dom'

test.each([
  [1, 'دسترسی به موقعیت داده نشد'],
  [2, 'موقعیتت پیدا نشد — در فضای باز دوباره امتحان کن'],
  [3, 'موقعیتت پیدا نشد — در فضای باز دوباره امتحان کن'],
])("whoever has allowed it isn't told of a refusal (%i)", (code, words) => {
  vi.stubGlobal('isSecureContext', true)
  vi.stubGlobal('navigator', {
    geolocation: {
      getCurrentPosition: (_: unknown, fail: (reason: object) => void) => fail({ code, PERMISSION_DENIED: 1 }),
    },
  })
  sendLocation({ id: 1, type: 'private', title: '' })
  expect($('.toast')!.textContent).toBe(words)
})
