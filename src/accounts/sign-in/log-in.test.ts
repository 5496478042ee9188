import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deviceMemory } from '../../core/device'
import { $, $$ } from '../../core/dom'
import { S } from '../../core/state'
import { KG } from '../keys/key-guard'
import { fakeServer } from '../keys/server.fixture'
import { logIn } from './log-in'
import { serverHas } from './login-proof'

const salt = KG.b64(new Uint8Array(16))
const entry = { user: { id: 7 } }

beforeEach(() => {
  S.me = null
  localStorage.clear()
  // This device has seen the account without its password.
  deviceMemory.set('moved:sara', salt)
})
afterEach(() => {
  for (const question of $$('.ui-confirm')) question.remove()
})

/** A server that has the password itself and no proof. Gives the passwords that it was sent. */
function fallenBack(password: string, ver = 1): () => unknown[] {
  const asked = fakeServer({
    '/auth/params': { salt, ver },
    '/login': () => (asked.at(-1)!.body.password === password ? entry : 403),
  })
  return () => asked.flatMap(({ body }) => body.password ?? [])
}
const answer = async (button: string): Promise<void> => {
  await vi.waitFor(() => expect($(button)).toBeTruthy(), 3000)
  $(button)!.click()
}

test('a server that says it lacks the proof gets no password but one that its owner has from outside', async () => {
  const sent = fallenBack('from staff')
  for (const way of ['.ui-confirm [data-no]', '.ui-confirm']) {
    const usual = expect(logIn('@Sara', 'the usual one')).rejects.toThrow('refused 403')
    await answer(way)
    await usual
  }
  expect(sent()).toEqual([])

  const fresh = logIn('sara', 'from staff')
  await answer('[data-yes]')
  expect(await fresh).toEqual(entry)
  // The second step asks for the same password once more, and nobody is asked again.
  await logIn('sara', 'from staff', { code: '123456' })
  const other = expect(logIn('sara', 'the usual one')).rejects.toThrow('refused 403')
  await answer('[data-no]')
  await other
  expect(sent()).toEqual(['from staff', 'from staff'])
})

test('a mistyped password is refused without a question', async () => {
  const sent = fallenBack('-', 2)
  await expect(logIn('sara', 'a guess')).rejects.toThrow('refused 403')
  expect([$('.ui-confirm'), sent()]).toEqual([null, []])
})

test('the password that an SMS has just brought the server goes there once more, and no other', async () => {
  const sent = fallenBack('by SMS')
  serverHas('@sara', 'by SMS')
  expect(await logIn('sara', 'by SMS')).toEqual(entry)
  const other = expect(logIn('sara', 'an older one')).rejects.toThrow('refused 403')
  await answer('[data-no]')
  await other
  expect(sent()).toEqual(['by SMS'])
})
