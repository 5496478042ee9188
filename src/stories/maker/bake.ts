// Turns a photo or a coloured ground, with what was drawn and written on it, into the one picture that everybody sees.
import { storyFilterBake, type StoryFilter } from './filters'
import { strokeOn, type StoryStroke } from './strokes'
import { paintWords } from './words'
import type { StoryElement } from '../types'
import { STORY_LIVE_T, STORY_REF_W } from '../page/elements'

const WIDTH = 1080
const HEIGHT = 1920
const SCALE = WIDTH / STORY_REF_W
/** The style sheet's `.sx-behind` has the same. */
const BLUR = 32
const BEYOND = 80

export interface BakeRequest {
  /** The photo with its filter, or one of `STORY_BGS`. */
  photo: { picture: HTMLImageElement; fit: 'cover' | 'contain'; filter: StoryFilter } | undefined
  background: string
  els: StoryElement[]
  strokes: StoryStroke[]
  /** Where the elements are on the screen. */
  layer: HTMLElement
}

/** Fails when the picture can't be drawn or encoded. */
// eslint-disable-next-line typescript/require-await -- what drawing throws is a failure of the promise too
export async function bakeStory({ photo, background, els, strokes, layer }: BakeRequest): Promise<File> {
  const surface = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const canvas = surface.getContext('2d')!
  if (photo) {
    drawPhoto(canvas, photo.picture, photo.fit)
    // Only the ground has the filter, as on the screen.
    storyFilterBake(canvas, WIDTH, HEIGHT, photo.filter)
  } else storyGradient(canvas, background, WIDTH, HEIGHT)
  for (const stroke of strokes) strokeOn(canvas, stroke, WIDTH, HEIGHT)
  for (const element of els) if (!STORY_LIVE_T.includes(element.t)) paintWords(canvas, element, layer, WIDTH, HEIGHT)
  return encoded(surface, 'story.jpg', 'image/jpeg')
}

/** What was drawn on a video, to lie over it. */
export function strokesLayer(strokes: StoryStroke[]): Promise<File> {
  const surface = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 })
  const canvas = surface.getContext('2d')!
  for (const stroke of strokes) strokeOn(canvas, stroke, surface.width, surface.height)
  return encoded(surface, 'layer.png', 'image/png')
}

function encoded(surface: HTMLCanvasElement, name: string, type: string): Promise<File> {
  return new Promise((done, failed) =>
    surface.toBlob(
      bytes => {
        if (bytes) done(new File([bytes], name, { type }))
        else failed(new Error('The browser made no picture.'))
      },
      type,
      0.9,
    ),
  )
}

function drawPhoto(canvas: CanvasRenderingContext2D, picture: HTMLImageElement, fit: 'cover' | 'contain'): void {
  const across = WIDTH / picture.naturalWidth
  const down = HEIGHT / picture.naturalHeight
  const draw = (scale: number): void => {
    const width = picture.naturalWidth * scale
    const height = picture.naturalHeight * scale
    canvas.drawImage(picture, (WIDTH - width) / 2, (HEIGHT - height) / 2, width, height)
  }
  canvas.imageSmoothingQuality = 'high'
  canvas.fillRect(0, 0, WIDTH, HEIGHT)
  if (fit === 'cover') return draw(Math.max(across, down))
  canvas.save()
  const wide = Math.max(
    (WIDTH + 2 * BEYOND * SCALE) / picture.naturalWidth,
    (HEIGHT + 2 * BEYOND * SCALE) / picture.naturalHeight,
  )
  if ('filter' in canvas) {
    canvas.filter = `blur(${BLUR * SCALE}px) brightness(.75)`
    draw(wide)
  } else softly(canvas, () => draw(wide))
  canvas.restore()
  draw(Math.min(across, down))
}

/** Where a canvas has no filters: made tiny and large again, a picture is blurred too. */
function softly(canvas: CanvasRenderingContext2D, draw: () => void): void {
  draw()
  const tiny = Object.assign(document.createElement('canvas'), { width: 9, height: 16 })
  tiny.getContext('2d')!.drawImage(canvas.canvas, 0, 0, tiny.width, tiny.height)
  canvas.drawImage(tiny, 0, 0, WIDTH, HEIGHT)
  canvas.globalAlpha = 0.25
  canvas.fillRect(0, 0, WIDTH, HEIGHT)
}

/** Paints one of `STORY_BGS` as CSS does. */
function storyGradient(canvas: CanvasRenderingContext2D, background: string, width: number, height: number): void {
  const [, degrees, colours = ''] = /^linear-gradient\((\d+)deg,([^)]+)\)$/.exec(background)!
  const angle = (Number(degrees) * Math.PI) / 180
  const x = Math.sin(angle)
  const y = -Math.cos(angle)
  const half = (Math.abs(width * x) + Math.abs(height * y)) / 2
  const gradient = canvas.createLinearGradient(
    width / 2 - x * half,
    height / 2 - y * half,
    width / 2 + x * half,
    height / 2 + y * half,
  )
  colours.split(',').forEach((colour, at, all) => gradient.addColorStop(at / (all.length - 1), colour))
  canvas.fillStyle = gradient
  canvas.fillRect(0, 0, width, height)
}
