import { expect, test, vi } from 'vitest'
import { announcedAs, tell } from '../core/announce'
import type { RealtimeLink } from '../chats/types'
import { S, type User } from '../core/state'
import '.'

const drawn = vi.fn()
vi.mock('./room', () => ({ steps: { storyUpPaint: drawn } }))

test('who signs in on a page that a guest has opened gets their stories going, whatever section they are in', async () => {
  S.guest = true
  for (const load of announcedAs('soon')) await load()
  Object.assign(S, { guest: false, me: { id: 7 } as User })
  tell('onLink', { on: (_: string, connected: () => void) => connected() } as unknown as RealtimeLink)
  await vi.waitFor(() => expect(drawn).toHaveBeenCalledOnce())
})
