import { expect, test, vi } from 'vitest'
import { $ } from '../dom'
import { S } from '../state'
import { leaveEndedSession, sayWhySignedOut } from './ended-session'

test('whose login ended elsewhere reads so once, as a guest', () => {
  vi.spyOn(location, 'reload').mockImplementation(() => undefined)
  S.guest = true
  sayWhySignedOut()
  expect($('.toast')).toBeNull()
  leaveEndedSession()
  sayWhySignedOut()
  expect($('.toast')!.textContent).toContain('پایان یافت')
  $('.toast')!.remove()
  sayWhySignedOut()
  expect($('.toast')).toBeNull()
})
