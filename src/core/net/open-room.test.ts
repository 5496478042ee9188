import { beforeEach, expect, test, vi } from 'vitest'
import { LAST_LINE } from '../pure/foreign-page'
import { openRoom } from './open-room'

const asked = vi.fn<typeof fetch>()
beforeEach(() => {
  asked.mockReset()
  vi.stubGlobal('fetch', asked)
})

test('a room’s script runs only once all of its files are here; after a failure the next try asks again', async () => {
  const run = vi.fn(async () => 'room')
  asked.mockRejectedValue(new TypeError('no network'))
  await expect(openRoom(run, ['assets/room-1.js'])).rejects.toMatchObject({ address: '/assets/room-1.js' })
  expect(run).not.toHaveBeenCalled()

  let come = (_answer: Response): void => {}
  asked.mockImplementation(async address =>
    address === '/assets/room-1.js'
      ? new Response(LAST_LINE)
      : new Promise(resolve => {
          come = resolve
        }),
  )
  const both = [openRoom(run, ['assets/room-1.js', 'assets/part-1.js']), openRoom(run, ['assets/part-1.js'])]
  await vi.waitFor(() => expect(asked).toHaveBeenCalledWith('/assets/part-1.js', expect.anything()))
  expect(run).not.toHaveBeenCalled()
  come(new Response(LAST_LINE))
  expect(await Promise.all(both)).toEqual(['room', 'room'])
  expect(asked.mock.calls.filter(([address]) => address === '/assets/part-1.js')).toHaveLength(1)
})

declare const happyDOM: { settings: { handleDisabledFileLoadingAsSuccess: boolean } }

test('the page’s own styles stay before those of the rooms', async () => {
  // The played page loads no styles.
  happyDOM.settings.handleDisabledFileLoadingAsSuccess = true
  asked.mockImplementation(async () => new Response(LAST_LINE))
  document.head.replaceChildren(
    Object.assign(document.createElement('link'), { rel: 'stylesheet', href: '/assets/page-2.css' }),
  )
  const opened = openRoom(async () => 'room', ['assets/room-2.css', 'assets/page-2.css'])
  await vi.waitFor(() => expect(document.head.children).toHaveLength(2))
  document.head.lastElementChild!.dispatchEvent(new Event('load'))
  expect(await opened).toBe('room')
  expect([...document.head.children].map(link => link.getAttribute('href'))).toEqual([
    '/assets/page-2.css',
    '/assets/room-2.css',
  ])
})
