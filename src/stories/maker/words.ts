// Paints a text, an emoji or a clock into the finished picture just as the browser has laid it out on the screen:
// the same lines, boxes, colours and shadows, read from its style, so that the looks are written down only once.
import type { StoryElement } from '../types'
import { storyElHtml } from '../page/elements'
import { $$ } from '../../core/dom'
import { element } from '../../core/markup'

interface Line { text: string; left: number; right: number; top: number; bottom: number }

export function paintWords(canvas: CanvasRenderingContext2D, words: StoryElement, layer: HTMLElement, width: number, height: number): void {
  // Neither turned nor scaled, a copy can be measured.
  const copy = element(storyElHtml({ ...words, x: 0.5, y: 0.5, s: 1, r: 0 }, -1))
  copy.style.visibility = 'hidden'
  layer.append(copy)
  const frame = layer.getBoundingClientRect(), scale = width / frame.width, size = words.s ?? 1, turn = (words.r ?? 0) * Math.PI / 180
  const middle = { x: frame.left + frame.width / 2, y: frame.top + frame.height / 2 }
  const holders = words.t === 'text' ? $$('span', copy) : [copy], look = getComputedStyle(holders[0]!)

  canvas.save()
  canvas.translate(words.x * width, words.y * height)
  canvas.rotate(turn)
  canvas.scale(size * scale, size * scale)
  canvas.translate(-middle.x, -middle.y)
  canvas.font = `${look.fontWeight} ${look.fontSize} ${look.fontFamily}`
  canvas.direction = look.direction as CanvasDirection
  canvas.textAlign = 'center'
  if ('letterSpacing' in canvas) canvas.letterSpacing = look.letterSpacing === 'normal' ? '0px' : look.letterSpacing
  const lines = holders.flatMap(holder => holder.firstChild ? linesOf(holder.firstChild as Text) : []), shadows = shadowsOf(look)
  // Each line with its box, for the next one's box lies over it.
  for (const box of holders.flatMap(holder => [...holder.getClientRects()])) {
    const line = lines.find(({ top, bottom }) => box.top < (top + bottom) / 2 && (top + bottom) / 2 < box.bottom)
    if (!line) continue
    canvas.fillStyle = look.backgroundColor
    roundBox(canvas, box, parseFloat(look.borderTopLeftRadius))
    canvas.fillStyle = look.color
    const baseline = line.top + canvas.measureText(line.text).fontBoundingBoxAscent
    const write = (): void => canvas.fillText(line.text, (line.left + line.right) / 2, baseline)
    for (const { colour, x, y, blur } of shadows) {
      // A canvas neither turns nor scales its shadows.
      canvas.shadowColor = colour
      canvas.shadowBlur = blur * size * scale
      canvas.shadowOffsetX = (x * Math.cos(turn) - y * Math.sin(turn)) * size * scale
      canvas.shadowOffsetY = (x * Math.sin(turn) + y * Math.cos(turn)) * size * scale
      write()
    }
    canvas.shadowColor = 'transparent'
    if (!shadows.length) write()
  }
  canvas.restore()
  copy.remove()
}

/** The lines as the browser broke them. */
function linesOf(text: Text): Line[] {
  const range = document.createRange(), lines: Line[] = []
  for (const [at, sign] of text.data.split('').entries()) {
    range.setStart(text, at)
    range.setEnd(text, at + 1)
    const [place] = range.getClientRects(), line = lines.at(-1)
    if (line && (!place || Math.abs(place.top - line.top) < place.height / 2)) {
      line.text += sign
      if (!place?.width) continue
      line.left = Math.min(line.left, place.left)
      line.right = Math.max(line.right, place.right)
    } else if (place) {
      const { left, right, top, bottom } = place
      lines.push({ text: sign, left, right, top, bottom })
    }
  }
  return lines.map(line => ({ ...line, text: line.text.replace(/\s+/g, ' ').trim() })).filter(({ text: words }) => words)
}

/** The lowest first. */
function shadowsOf({ textShadow, filter }: CSSStyleDeclaration): { colour: string; x: number; y: number; blur: number }[] {
  const read = (value: string, softer: number): ReturnType<typeof shadowsOf> => Array.from(
    value.matchAll(/(rgba?\([^)]+\)) ([-\d.]+)px ([-\d.]+)px ([\d.]+)px/g),
    ([, colour, x, y, blur]) => ({ colour: colour!, x: Number(x), y: Number(y), blur: Number(blur) * softer })).reverse()
  // A filter's shadow is twice as soft as a text's with the same number.
  return [...read(textShadow, 1), ...read(filter, 2)]
}

/** Older browsers have no `roundRect`. */
function roundBox(canvas: CanvasRenderingContext2D, { left, right, top, bottom }: DOMRect, radius: number): void {
  canvas.beginPath()
  canvas.moveTo(left + radius, top)
  canvas.arcTo(right, top, right, bottom, radius)
  canvas.arcTo(right, bottom, left, bottom, radius)
  canvas.arcTo(left, bottom, left, top, radius)
  canvas.arcTo(left, top, right, top, radius)
  canvas.fill()
}
