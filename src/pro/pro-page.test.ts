import { expect, test, vi } from 'vitest'
import { $ } from '../core/dom'
import { GUEST_ME, S } from '../core/state'
import { closeSheet } from '../core/ui/sheet'
import { openProGift } from './gift'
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
  closeSheet()
  vi.useRealTimers()
})

test('a lost request doesn\'t say of somebody that they can\'t be given anything: the next tap chooses them', async () => {
  const plans = [{ i: 0, days: 30, price: 5 }], answers: Record<string, object> = { status: { on: true, gift: { on: true, plans } } }
  vi.stubGlobal('fetch', async (address: string) => {
    const answer = answers[address.split('/').at(-1)!]
    if (!answer) throw new TypeError('no network')
    return Response.json(answer)
  })
  Object.assign(S, { me: { ...GUEST_ME, id: 7, role: 'user' }, guest: false, chats: [], contacts: [{ name: 'مادر', user: { id: 9 } }] })
  await openProGift()
  $('[data-known="9"]')!.click()
  await vi.waitFor(() => expect($('.toast')).not.toBeNull())
  expect($('.sheet .refused')).toBeNull()
  answers['9'] = { on: true, gift: true }
  $('[data-known="9"]')!.click()
  await vi.waitFor(() => expect($('.who')?.textContent).toContain('مادر'))
  expect($('.sheet .refused')).toBeNull()
})
