import { beforeEach, expect, test } from 'vitest'
import { pointer, type Finger } from '../../core/ui/pointer.fixture'
import { attachZoom, type ZoomPicture } from './zoom'

let picture: ZoomPicture
beforeEach(() => {
  picture = document.createElement('img')
  Object.defineProperties(picture, { offsetWidth: { value: 300 }, offsetHeight: { value: 400 } })
  attachZoom(picture)
})

const place = (): string => picture.style.transform
const tap = (time: number, at: Finger = {}): void => {
  pointer(picture, 'down', { time, ...at })
  pointer(picture, 'up', { time: time + 50, ...at })
}
/** Two fingers, from this far apart to that far. */
function pinch(from: number, to: number): void {
  pointer(picture, 'down', { x: 0 })
  pointer(picture, 'down', { id: 2, x: from })
  pointer(picture, 'move', { id: 2, x: to })
  pointer(picture, 'up', { id: 2, x: to })
  pointer(picture, 'up')
}

test('two quick taps come closer and two more go back; slow ones are no double tap', () => {
  tap(1000)
  tap(1350)
  expect(picture.isZoomed!()).toBe(false)
  tap(1600)
  expect(place()).toContain('scale(2.5)')
  // The browser reports the same taps once more.
  picture.dispatchEvent(new MouseEvent('dblclick'))
  expect(place()).toContain('scale(2.5)')
  tap(3000)
  tap(3250)
  expect(place()).toBe('translate(0px, 0px) scale(1)')
})

test('a slow double click of a mouse counts too', () => {
  tap(1000)
  tap(1400)
  picture.dispatchEvent(new MouseEvent('dblclick'))
  expect(picture.isZoomed!()).toBe(true)
})

test('flicking a large picture about is no double tap', () => {
  pinch(100, 300)
  for (const time of [5000, 5200]) {
    pointer(picture, 'down', { time })
    pointer(picture, 'move', { x: 40, time })
    pointer(picture, 'up', { x: 40, time })
  }
  expect(place()).toBe('translate(80px, 0px) scale(3)')
})

test.each([
  [100, 900, 5],
  [100, 20, 1],
  [200, 201, 1],
  [0, 3, 3],
])('fingers %i px apart, then %i: %i times', (from, to, scale) => {
  pinch(from, to)
  expect(place()).toBe(`translate(0px, 0px) scale(${scale})`)
})

test('a moved picture never leaves the screen', () => {
  pinch(100, 200)
  pointer(picture, 'down')
  pointer(picture, 'move', { x: 5000, y: -5000 })
  expect(place()).toBe('translate(150px, -200px) scale(2)')
})
