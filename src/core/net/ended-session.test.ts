import { expect, test, vi } from 'vitest'
import { $ } from '../dom'
import { GUEST_ME, S, type User } from '../state'
import { leaveEndedSession, sayWhySignedOut } from './ended-session'
import { offChange, offGet, offPut } from './offline'

vi.mock('./offline', async original => {
  const real = await original<typeof import('./offline')>()
  return { ...real, offChange: vi.fn(real.offChange) }
})

test.each([
  ['nobody, when the one in the copy was signed out from elsewhere', 5, undefined],
  ['somebody else who has signed in since', 6, { id: 6 }],
])('the next start, though it may have no network, opens with %s', async (_who, id, me) => {
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => undefined)
  S.me = { id: 5 } as User
  await offPut('kv', 'boot:config', { v: { app_name: 'وسک', me: { id } }, at: 1 })
  leaveEndedSession()
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
  expect(await offGet('kv', 'boot:config')).toEqual({ v: { app_name: 'وسک', me }, at: 1 })
  S.me = GUEST_ME
  sessionStorage.clear()
})

test('whose login ended elsewhere reads so once, as a guest', async () => {
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => undefined)
  S.guest = true
  sayWhySignedOut()
  expect($('.toast')).toBeNull()
  leaveEndedSession()
  sayWhySignedOut()
  expect($('.toast')!.textContent).toContain('پایان یافت')
  $('.toast')!.remove()
  sayWhySignedOut()
  expect($('.toast')).toBeNull()
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
})

test('a database that never answers keeps nobody’s account open', async () => {
  const reload = vi.spyOn(location, 'reload').mockImplementation(() => undefined)
  vi.mocked(offChange).mockReturnValueOnce(
    new Promise(() => {
      /* never */
    }),
  )
  sessionStorage.clear()
  vi.useFakeTimers()
  leaveEndedSession()
  await vi.advanceTimersByTimeAsync(1000)
  expect(reload).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
