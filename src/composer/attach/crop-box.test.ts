import { expect, test } from 'vitest'
import { dragBox, type Grip } from './crop-box'
import { middleOf, WHOLE, type Box } from './image-work'

const half = { x: 0.25, y: 0.25, w: 0.5, h: 0.5 }
const rounded = (box: Box): number[] => [box.x, box.y, box.w, box.h].map(value => Math.round(value * 100) / 100)
const grip = (corner: string): Grip => ({ corner: !!corner, left: corner.endsWith('l'), top: corner.startsWith('t') })

test.each<[what: string, corner: string, dx: number, dy: number, aspect: number, box: number[]]>([
  ['moved, it stays inside', '', 0.9, -0.9, 0, [0.5, 0, 0.5, 0.5]],
  ['a corner goes with the finger, its opposite stays', 'tl', 0.1, 0.2, 0, [0.35, 0.45, 0.4, 0.3]],
  ['never out of the picture', 'br', 0.9, 0.9, 0, [0.25, 0.25, 0.75, 0.75]],
  ['never too small to hold', 'tr', -0.9, 0.9, 0, [0.25, 0.63, 0.12, 0.12]],
  ['with a shape the height follows the width', 'br', 0.1, 0, 1, [0.25, 0.25, 0.6, 0.6]],
  ['and the edge of the picture holds both', 'tl', -0.2, 0, 0.5, [0.38, 0, 0.38, 0.75]],
])('%s', (_, corner, dx, dy, aspect, box) => {
  expect(rounded(dragBox(half, grip(corner), dx, dy, aspect))).toEqual(box)
})

test('a shape takes the most it can from the middle', () => {
  expect([middleOf(1, 2), middleOf(2, 1), middleOf(0, 3)]).toEqual([
    { x: 0.25, y: 0, w: 0.5, h: 1 },
    { x: 0, y: 0.25, w: 1, h: 0.5 },
    WHOLE,
  ])
})
