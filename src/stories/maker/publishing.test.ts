import { expect, test, vi } from 'vitest'
import type { Maker } from './maker'
import { wirePublishing } from './publishing'
import { steps } from '../steps'
import { $ } from '../../core/dom'
import { fill, html } from '../../core/markup'
import { snapGet } from '../../core/net/copies'
import { S, type User } from '../../core/state'

test('a story for close friends leaves without a network once this device knows that there are some', async () => {
  S.me = { id: 3 } as User
  const published = vi.fn()
  const sheet = vi.fn(async () => undefined)
  Object.assign(steps, {
    storyUp: () => null,
    storyUpload: (_: unknown, audience: string) => published(audience),
    closeFriendsSheet: sheet,
  })
  fill(
    document.body,
    html`
      <div class="sx-foot">
        <button id="sxFriends"></button>
        <button id="sxPublish"></button>
      </div>
    `,
  )
  wirePublishing({
    root: document.body,
    ground: 'video',
    file: new File(['mp4'], 'trip.mp4'),
    els: [],
    strokes: [],
    close: () => undefined,
  } as unknown as Maker)
  const publish = (): void => $('#sxFriends')!.click()
  const cut = async (): Promise<never> => {
    throw new TypeError('Failed to fetch')
  }

  vi.stubGlobal('fetch', cut)
  publish()
  await vi.waitFor(() => expect(sheet).toHaveBeenCalledOnce())

  vi.stubGlobal('fetch', async () => Response.json({ users: [{ id: 4 }] }))
  publish()
  await vi.waitFor(() => expect(published).toHaveBeenCalledTimes(1))
  await vi.waitFor(async () => expect(await snapGet('/stories/close-friends')).not.toBeNull())
  vi.stubGlobal('fetch', cut)
  publish()
  await vi.waitFor(() => expect(published).toHaveBeenCalledTimes(2))
  expect([published.mock.calls, sheet.mock.calls.length]).toEqual([[['close'], ['close']], 1])

  // Emptied on another device: nobody would see it.
  vi.stubGlobal('fetch', async () => Response.json({ users: [] }))
  publish()
  await vi.waitFor(() => expect(sheet).toHaveBeenCalledTimes(2))
  expect(published).toHaveBeenCalledTimes(2)
})
