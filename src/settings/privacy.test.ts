import { expect, test, vi } from 'vitest'
import { $ } from '../core/dom'
import { S, type User } from '../core/state'
import { privacySheet } from './privacy'

test('the sheet shows what holds now, also when it was chosen on another device, and saves just that', async () => {
  S.me = { id: 7, last_seen_visibility: 'everybody' } as unknown as User
  let sent: unknown
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    if (path.endsWith('/config')) return Response.json({ me: { id: 7, last_seen_visibility: 'nobody' } })
    sent = JSON.parse(body!)
    return Response.json({ user: {} })
  })
  await privacySheet()
  expect($<HTMLOptionElement>('[name="last_seen_visibility"] [selected]')!.value).toBe('nobody')
  $<HTMLSelectElement>('[name="last_seen_visibility"]')!.value = 'contacts'
  $('.sheet form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await vi.waitFor(() => expect(sent).toMatchObject({ bio_visibility: 'everybody', last_seen_visibility: 'contacts' }))
})
