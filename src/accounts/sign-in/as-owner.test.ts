import { expect, test, vi } from 'vitest'
import { $ } from '../../core/dom'
import { ApiError } from '../../core/net/api'
import { S, type User } from '../../core/state'
import { KG } from '../keys/key-guard'
import { fakeServer } from '../keys/server.fixture'
import { asOwner } from './as-owner'

const refusal = (error: string, more: object = {}): ApiError =>
  new ApiError(error, { status: 403, data: { error, ...more } })

test('a wrong password is told where it is typed; what else is wrong, in the form beneath', async () => {
  S.me = { id: 1, username: 'admin' } as User
  fakeServer({ '/auth/params': { salt: KG.b64(new Uint8Array(16)), ver: 2 } })
  const answers = [refusal('رمز را بده', { need_password: true }), refusal('رمز درست نیست', { need_password: true })]
  const work = asOwner(() => Promise.reject(answers.shift() ?? refusal('کد درست نیست')))
  const failed = expect(work).rejects.toThrow('کد درست نیست')
  await vi.waitUntil(() => $('.secret-form'))
  const give = (): void => {
    $<HTMLInputElement>('.secret-form input')!.value = 'a guess'
    $('.secret-form .main')!.click()
  }
  give()
  // The proof takes its time on a busy machine.
  await vi.waitUntil(() => $('.form-error')!.textContent === 'رمز درست نیست', { timeout: 10_000 })
  await vi.waitUntil(() => !$('.secret-form .is-busy'))
  give()
  await failed
  expect($('.ui-confirm:not(.closing)')).toBeNull()
})
