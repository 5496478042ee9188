import { expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { fill, html } from '../../core/markup'
import { openChatWith } from './viewing.fixture'

test('a film moves where a picture was expected, while it is in sight and motion is welcome', async () => {
  openChatWith()
  let notice = (_entries: { isIntersecting: boolean; target: Element }[]): void => {
    /* nobody watches yet */
  }
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: typeof notice) {
        notice = callback
      }
      observe(): void {
        /* the test says what is in sight */
      }
    },
  )
  const motion = vi.spyOn(globalThis, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList)
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue()
  app._plainMedia.set('/uploads/kept.mp4', 'blob:kept')
  const told = vi.fn()
  // The first was drawn before anything could care for it.
  fill(
    document.body,
    html`
      <img src="/uploads/early.mov" alt="" />
    `,
  )
  await import('./film-pictures')
  expect(document.querySelector('video')).not.toBeNull()

  const after = (address: string): HTMLVideoElement | null => {
    fill(
      document.body,
      html`
        <img src="${address}" alt="استیکر" width="160" height="160" />
      `,
    )
    const picture = document.querySelector('img')!
    picture.onload = picture.onerror = () => told()
    picture.dispatchEvent(new Event('error'))
    return document.querySelector('video')
  }
  for (const [address, path] of [
    ['/uploads/a.webm', '/uploads/a.webm'],
    ['https://api.vesk.test/uploads/a.mp4?token=t', 'https://api.vesk.test/uploads/a.mp4?token=t'],
    ['blob:kept', '/uploads/kept.mp4'],
  ] as const) {
    const film = after(address)!
    expect([
      film.getAttribute('src'),
      film.hasAttribute('loop'),
      film.hasAttribute('muted'),
      film.controls,
      film.getAttribute('width'),
    ]).toEqual([`${path}#t=0.1`, true, true, false, '160'])
  }
  expect(told).not.toHaveBeenCalled()
  const target = after('/uploads/a.webm')!
  target.dispatchEvent(new Event('loadeddata'))
  expect(told).toHaveBeenCalledOnce()
  notice([{ isIntersecting: true, target }])
  notice([{ isIntersecting: false, target }])
  motion.mockReturnValue({ matches: true } as MediaQueryList)
  notice([{ isIntersecting: true, target }])
  expect([play.mock.calls.length, pause.mock.calls.length]).toEqual([1, 2])

  // What can't be played either is a broken picture again, and so is any other.
  target.dispatchEvent(new Event('error'))
  expect([document.querySelector('video'), !!document.querySelector('img')]).toEqual([null, true])
  expect([after('/uploads/a.png'), after('blob:other')]).toEqual([null, null])
  expect(told).toHaveBeenCalledTimes(4)
})
