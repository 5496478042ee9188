import { beforeEach, expect, test, vi } from 'vitest'
import { pointer } from '../../core/ui/pointer.fixture'
import { attachViewerDrag } from './viewer-drag'
import type { ZoomPicture } from './zoom'

let overlay: HTMLElement, stage: HTMLElement, picture: ZoomPicture
const dismiss = vi.fn()
const swipe = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  dismiss.mockReset()
  swipe.mockReset()
  overlay = document.createElement('div')
  stage = overlay.appendChild(document.createElement('div'))
  picture = stage.appendChild(document.createElement('img'))
  attachViewerDrag(overlay, stage, dismiss, swipe)
})

function drag(...way: [x: number, y: number][]): void {
  pointer(picture, 'down')
  for (const [x, y] of way) pointer(picture, 'move', { x, y })
  const [x, y] = way.at(-1)!
  pointer(picture, 'up', { x, y })
  vi.runAllTimers()
}

test.each<[string, [number, number][], boolean, number | null]>([
  [
    '61 px down',
    [
      [0, 30],
      [0, 61],
    ],
    true,
    null,
  ],
  [
    '60 px down',
    [
      [0, 30],
      [0, 60],
    ],
    false,
    null,
  ],
  ['up', [[0, -200]], false, null],
  [
    'right, then down',
    [
      [12, 8],
      [90, 300],
    ],
    false,
    90,
  ],
  ['left', [[-51, 0]], false, -51],
  ['a little left', [[-50, 0]], false, null],
  [
    'down, then far left',
    [
      [0, 12],
      [-300, 20],
    ],
    false,
    null,
  ],
])('%s', (_, way, dismissed, swiped) => {
  drag(...way)
  expect(dismiss).toHaveBeenCalledTimes(dismissed ? 1 : 0)
  expect(swipe.mock.calls).toEqual(swiped === null ? [] : [[swiped]])
  if (!dismissed) expect(stage.style.transform).toBe('')
})

test('a second finger takes the gesture over, and the viewer comes back to its place', () => {
  pointer(picture, 'down')
  pointer(picture, 'move', { y: 100 })
  expect(stage.style.transform).toContain('100px')
  pointer(picture, 'down', { id: 2 })
  expect(stage.style.transform).toBe('')
  pointer(picture, 'up', { id: 2 })
  pointer(picture, 'up', { y: 300 })
  vi.runAllTimers()
  expect(dismiss).not.toHaveBeenCalled()
  drag([0, 100])
  expect(dismiss).toHaveBeenCalledOnce()
})

test('a picture looked at closer is moved, not its viewer', () => {
  picture.isZoomed = () => true
  drag([0, 300])
  drag([300, 0])
  expect([dismiss.mock.calls, swipe.mock.calls]).toEqual([[], []])
})

test("a finger on a film's timeline is the film's", () => {
  const film = document.createElement('video')
  film.controls = true
  film.getBoundingClientRect = () => new DOMRect(0, 0, 300, 200)
  stage.replaceChildren(film)
  for (const [from, closes] of [
    [150, 0],
    [100, 1],
  ] as const) {
    pointer(film, 'down', { y: from })
    pointer(film, 'move', { y: from + 100 })
    pointer(film, 'up', { y: from + 100 })
    vi.runAllTimers()
    expect(dismiss).toHaveBeenCalledTimes(closes)
  }
})
