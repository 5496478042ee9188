import { expect, test } from 'vitest'
import { dragBox, type Grip } from './crop-box'
import { middleOf, WHOLE, type Box } from './image-work'

const half = { x: .25, y: .25, w: .5, h: .5 }
const rounded = (box: Box): number[] => [box.x, box.y, box.w, box.h].map(value => Math.round(value * 100) / 100)
const grip = (corner: string): Grip => ({ corner: !!corner, left: corner.endsWith('l'), top: corner.startsWith('t') })

test.each<[what: string, corner: string, dx: number, dy: number, aspect: number, box: number[]]>([
  ['moved, it stays inside', '', .9, -.9, 0, [.5, 0, .5, .5]],
  ['a corner goes with the finger, its opposite stays', 'tl', .1, .2, 0, [.35, .45, .4, .3]],
  ['never out of the picture', 'br', .9, .9, 0, [.25, .25, .75, .75]],
  ['never too small to hold', 'tr', -.9, .9, 0, [.25, .63, .12, .12]],
  ['with a shape the height follows the width', 'br', .1, 0, 1, [.25, .25, .6, .6]],
  ['and the edge of the picture holds both', 'tl', -.2, 0, .5, [.38, 0, .38, .75]],
])('%s', (_, corner, dx, dy, aspect, box) => {
  expect(rounded(dragBox(half, grip(corner), dx, dy, aspect))).toEqual(box)
})

test('a shape takes the most it can from the middle', () => {
  expect([middleOf(1, 2), middleOf(2, 1), middleOf(0, 3)]).toEqual([{ x: .25, y: 0, w: .5, h: 1 }, { x: 0, y: .25, w: 1, h: .5 }, WHOLE])
})
