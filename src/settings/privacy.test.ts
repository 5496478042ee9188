import { expect, test, vi } from 'vitest'
import { $ } from '../core/dom'
import { S, type User } from '../core/state'
import { privacySheet } from './privacy'

test('the sheet shows what holds now, also when it was chosen on another device, and changes only what was touched', async () => {
  S.me = { id: 7, last_seen_visibility: 'everybody' } as unknown as User
  let sent: unknown
  let stored = { last_seen_visibility: 'nobody', phone_visibility: 'everybody' }
  vi.stubGlobal('fetch', async (path: string, { body }: { body?: string }) => {
    if (path.endsWith('/config')) return Response.json({ me: { id: 7, ...stored } })
    sent = JSON.parse(body!)
    return Response.json({ user: {} })
  })
  await privacySheet()
  const lastSeen = $<HTMLSelectElement>('[name="last_seen_visibility"]')!
  expect($<HTMLOptionElement>('[selected]', lastSeen)!.value).toBe('nobody')
  lastSeen.value = 'contacts'
  lastSeen.dispatchEvent(new Event('change', { bubbles: true }))
  // Meanwhile, on the other device.
  stored = { last_seen_visibility: 'everybody', phone_visibility: 'nobody' }
  $('.sheet form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await vi.waitFor(() =>
    expect(sent).toMatchObject({
      bio_visibility: 'everybody',
      last_seen_visibility: 'contacts',
      phone_visibility: 'nobody',
    }),
  )
})
