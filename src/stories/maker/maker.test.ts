import { expect, test } from 'vitest'
import { storySpectrum } from './colours'
import { groundOf } from './creator'
import { storyFilterBake, STORY_FILTERS, storyFilterCss } from './filters'
import { moved, pinched, swipeStep } from './gestures'
import { spot } from './maker'
import { linkFrom } from './stickers'
import { addPoint, type StoryStroke } from './strokes'
import { tidyWords } from './text-editor'
import { standalone } from './words'
import type { StoryElement } from '../types'

const place = { x: 0.5, y: 0.5, s: 1, r: 0 }

test.each<[filter: number, before: number[], after: number[]]>([
  [0, [12, 200, 77], [12, 200, 77]],
  [3, [128, 128, 128], [131, 131, 131]],
  [3, [200, 100, 50], [119, 119, 119]],
  [3, [0, 0, 0], [0, 0, 0]],
  [3, [255, 255, 255], [255, 255, 255]],
  [4, [200, 100, 50], [255, 88, 0]],
])('filter %d makes %j into %j', (filter, before, after) => {
  const image = { data: new Uint8ClampedArray([...before, 255]) }
  storyFilterBake({ getImageData: () => image, putImageData: () => undefined } as never, 1, 1, STORY_FILTERS[filter]!)
  expect([...image.data]).toEqual([...after, 255])
})

test('the screen gets the same operations in the same order', () => {
  expect(STORY_FILTERS.slice(0, 2).map(storyFilterCss)).toEqual([
    'none',
    'brightness(1.04) saturate(1.2) contrast(1.04)',
  ])
})

test.each([
  [0, '#ffffff'],
  [0.06, '#ffffff'],
  [0.0601, '#f62323'],
  [0.5, '#23f6f6'],
  [0.94, '#111111'],
  [1, '#111111'],
])('the spectrum at %d is %s', (at, colour) => {
  expect(storySpectrum(at)).toBe(colour)
})

test.each<[dx: number, dy: number, x: number, y: number]>([
  [0.017, 0.011, 0.5, 0.5],
  [0.03, 0.02, 0.53, 0.52],
  [-2, 2, 0.02, 0.98],
])('an element carried by %d and %d lies at %d and %d', (dx, dy, x, y) => {
  expect(moved(place, dx, dy)).toEqual({ x, y })
})

/** Two fingers around a middle, so far apart and turned so much. */
const fingers = (apart: number, degrees: number): [readonly [number, number], readonly [number, number]] => {
  const x = (Math.cos((degrees * Math.PI) / 180) * apart) / 2
  const y = (Math.sin((degrees * Math.PI) / 180) * apart) / 2
  return [
    [200 - x, 300 - y],
    [200 + x, 300 + y],
  ]
}
test.each<[apart: number, degrees: number, s: number, r: number]>([
  [200, 87, 2, 90],
  [100, 84, 1, 84],
  [100, 4, 1, 0],
  [100, -177, 1, 180],
  [2000, 0, 5, 0],
  [10, 30, 0.3, 30],
])('fingers that were 100 apart, now %d and turned by %d degrees: scale %d, turn %d', (apart, degrees, s, r) => {
  const now = pinched(place, fingers(100, 0), fingers(apart, degrees))
  expect([Number(now.s.toFixed(6)), now.r]).toEqual([s, r])
})

test.each([
  [44, 0, 0],
  [45, 0, -1],
  [-45, 10, 1],
  [60, 50, 0],
])('a swipe by %d and %d is a step of %d', (dx, dy, step) => {
  expect(swipeStep(dx, dy)).toBe(step)
})

test('a new element takes the first free row', () => {
  const at = (...rows: number[]): number => spot(rows.map(y => ({ ...place, y }) as StoryElement)).y
  expect([at(), at(0.5, 0.3), at(0.5, 0.3, 0.68, 0.2, 0.8, 0.4, 0.6)]).toEqual([0.5, 0.68, 0.5])
})

test.each<[typed: string, words: string, link: ReturnType<typeof linkFrom>]>([
  [' vesk.example/trip/ ', '', { url: 'https://vesk.example/trip/', label: 'vesk.example/trip' }],
  ['HTTP://vesk.example', ' نقشه ', { url: 'HTTP://vesk.example', label: 'نقشه' }],
  ['https://localhost', '', null],
  ['', 'نقشه', null],
  ['javascript:alert(1).x', '', null],
  ['a b.c', '', null],
])('a link typed as "%s" with the words "%s"', (typed, words, link) => {
  expect(linkFrom(typed, words)).toEqual(link)
})

test.each([
  [' \n\n ', ''],
  ['یک\n\n\n\n\nدو', 'یک\n\nدو'],
  ['آ'.repeat(300), 'آ'.repeat(220)],
])('the words %j are stored as %j', (typed, stored) => {
  expect(tidyWords(typed)).toBe(stored)
})

test.each([
  ['فیلم The Rings: Two', 'The Rings:', '\u061CThe Rings:\u200E'],
  ['with رضا، سارا', 'with رضا،', 'with رضا،\u061C'],
  ['پلاک 12-14', '12-14', '\u061C12-14'],
  ['یک:\nTwo', 'یک:\n', 'یک:'],
])('of the words %j the line %j keeps its order', (words, line, painted) => {
  const from = words.indexOf(line)
  expect(standalone(words, from, from + line.length)).toBe(painted)
})

test('a long stroke keeps its first point and the newest ones', () => {
  const stroke: StoryStroke = { color: '#ffffff', size: 8, mode: 'pen', pts: [] }
  for (let at = 0; at < 2000; at++) addPoint(stroke, [at, 0])
  expect([stroke.pts.length, stroke.pts[0]![0], stroke.pts[1]![0], stroke.pts.at(-1)![0]]).toEqual([1500, 0, 501, 1999])
})

test.each([
  ['', 'A.MOV', 'video'],
  ['video/mp4', 'x', 'video'],
  ['image/heic', 'a.heic', 'photo'],
  ['', 'a', 'photo'],
])('a file of type "%s" named %s is a %s', (type, name, ground) => {
  expect(groundOf({ type, name })).toBe(ground)
})
