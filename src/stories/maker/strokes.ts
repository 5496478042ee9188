// What the pen draws: lines as fractions of the frame, so that one routine paints them on the screen and into the finished story.
import { STORY_REF_W } from '../page/elements'

export type Brush = 'pen' | 'marker' | 'neon'

export interface StoryStroke {
  color: string
  /** In pixels of a frame 360 wide. */
  size: number
  mode: Brush
  pts: [x: number, y: number][]
}

const MOST_POINTS = 1500

/** However long the finger draws, a line stays quick to paint: its oldest points go, the first one stays. */
export function addPoint({ pts }: StoryStroke, point: [number, number]): void {
  pts.push(point)
  if (pts.length > MOST_POINTS) pts.splice(1, 1)
}

export function strokeOn(
  canvas: CanvasRenderingContext2D,
  { color, size, mode, pts }: StoryStroke,
  width: number,
  height: number,
): void {
  const points = pts.map(([x, y]) => [x * width, y * height] as const)
  const [first] = points
  if (!first) return
  canvas.save()
  canvas.lineCap = canvas.lineJoin = 'round'
  canvas.lineWidth = (size * width) / STORY_REF_W
  canvas.strokeStyle = color
  if (mode === 'marker') canvas.globalAlpha = 0.55
  if (mode === 'neon') {
    canvas.strokeStyle = '#ffffff'
    canvas.shadowColor = color
    canvas.shadowBlur = canvas.lineWidth * 1.6
  }
  canvas.beginPath()
  canvas.moveTo(...first)
  // A dot is a line too short to see.
  if (points.length === 1) canvas.lineTo(first[0] + 0.1, first[1])
  points.slice(1).forEach(([x, y], before) => {
    const [fromX, fromY] = points[before]!
    canvas.quadraticCurveTo(fromX, fromY, (fromX + x) / 2, (fromY + y) / 2)
  })
  // As one path, so that a marker isn't darker where it crosses itself.
  canvas.stroke()
  canvas.restore()
}
