// Photo filters. The screen shows them by CSS; the finished picture gets the same sums, as not every web view has filters on a canvas.

import { IS_EN } from '../../core/build'

type Operation = 'brightness' | 'contrast' | 'saturate'

export interface StoryFilter {
  name: string
  ops: [Operation, number][]
  /** Washed over the picture first, in soft light. */
  tint?: [color: string, alpha: number]
}

/** In the order of swiping. */
export const STORY_FILTERS: readonly StoryFilter[] = [
  { name: IS_EN ? 'Original' : 'عادی', ops: [] },
  {
    name: 'گرم',
    ops: [
      ['brightness', 1.04],
      ['saturate', 1.2],
      ['contrast', 1.04],
    ],
    tint: ['#ff9b42', 0.32],
  },
  {
    name: 'سرد',
    ops: [
      ['brightness', 1.03],
      ['saturate', 0.95],
      ['contrast', 1.05],
    ],
    tint: ['#3d8bff', 0.3],
  },
  {
    name: 'سیاه‌وسفید',
    ops: [
      ['saturate', 0],
      ['contrast', 1.15],
      ['brightness', 1.02],
    ],
  },
  {
    name: 'زنده',
    ops: [
      ['saturate', 1.55],
      ['contrast', 1.12],
      ['brightness', 1.02],
    ],
  },
  {
    name: 'محو',
    ops: [
      ['contrast', 0.8],
      ['saturate', 0.75],
      ['brightness', 1.08],
    ],
    tint: ['#f3e3c8', 0.22],
  },
]

export function storyFilterCss({ ops }: StoryFilter): string {
  return ops.map(([operation, value]) => `${operation}(${value})`).join(' ') || 'none'
}

/** Red, green and blue, each from all three and a constant. */
type Row = [number, number, number, number]
type Matrix = [Row, Row, Row]

/** As the browsers' own filters are defined. */
const MATRIX: Record<Operation, (value: number) => Matrix> = {
  brightness: v => [
    [v, 0, 0, 0],
    [0, v, 0, 0],
    [0, 0, v, 0],
  ],
  contrast: v => {
    const rest = 0.5 - 0.5 * v
    return [
      [v, 0, 0, rest],
      [0, v, 0, rest],
      [0, 0, v, rest],
    ]
  },
  saturate: v => [
    [0.213 + 0.787 * v, 0.715 - 0.715 * v, 0.072 - 0.072 * v, 0],
    [0.213 - 0.213 * v, 0.715 + 0.285 * v, 0.072 - 0.072 * v, 0],
    [0.213 - 0.213 * v, 0.715 - 0.715 * v, 0.072 + 0.928 * v, 0],
  ],
}

const after = (then: Matrix, first: Matrix): Matrix =>
  then.map(([r, g, b, rest]) =>
    [0, 1, 2, 3].map(
      column => r * first[0][column]! + g * first[1][column]! + b * first[2][column]! + (column === 3 ? rest : 0),
    ),
  ) as Matrix

/** Changes the whole canvas. All operations are one matrix, so each pixel is visited once. */
export function storyFilterBake(
  canvas: CanvasRenderingContext2D,
  width: number,
  height: number,
  { ops, tint }: StoryFilter,
): void {
  if (tint) {
    canvas.save()
    canvas.globalCompositeOperation = 'soft-light'
    canvas.globalAlpha = tint[1]
    canvas.fillStyle = tint[0]
    canvas.fillRect(0, 0, width, height)
    canvas.restore()
  }
  if (!ops.length) return
  const [red, green, blue] = ops
    .map(([operation, value]) => MATRIX[operation](value))
    .reduce((first, then) => after(then, first))
  const image = canvas.getImageData(0, 0, width, height)
  const { data } = image
  for (let at = 0; at < data.length; at += 4) {
    const r = data[at]!
    const g = data[at + 1]!
    const b = data[at + 2]!
    // The array itself rounds and clamps.
    data[at] = red[0] * r + red[1] * g + red[2] * b + red[3] * 255
    data[at + 1] = green[0] * r + green[1] * g + green[2] * b + green[3] * 255
    data[at + 2] = blue[0] * r + blue[1] * g + blue[2] * b + blue[3] * 255
  }
  canvas.putImageData(image, 0, 0)
}
