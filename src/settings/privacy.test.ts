import { expect, test, vi } from 'vitest'
import { $ } from '../core/dom'
import { S, type User } from '../core/state'
import { privacySheet } from './privacy'

test('a choice that was made on another device since stays, though this one still shows the old one', async () => {
  S.me = { id: 7, last_seen_visibility: 'everybody' } as unknown as User
  let sent: unknown
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    if (path.endsWith('/config')) return Response.json({ me: { id: 7, last_seen_visibility: 'nobody' } })
    sent = JSON.parse(body!)
    return Response.json({ user: {} })
  })
  privacySheet()
  $<HTMLSelectElement>('[name="bio_visibility"]')!.value = 'contacts'
  $('.sheet form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await vi.waitFor(() => expect(sent).toMatchObject({ bio_visibility: 'contacts', last_seen_visibility: 'nobody' }))
})
