// The row of colours under the text editor and the pen, with a spectrum for every other one.
import { $, $$ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'

const STORY_TXT_COLORS = [
  '#ffffff',
  '#111111',
  '#3390ec',
  '#e0455a',
  '#f5c518',
  '#16a34a',
  '#a855f7',
  '#f97316',
  '#22d3ee',
  '#ec4899',
]

export function storyColorsHtml(current: string): Markup {
  return html`
    <div class="sx-colors">
      <div class="sx-spectrum" hidden><i></i></div>
      <div class="sx-row">
        <button
          class="swatch any"
          aria-label="رنگِ دلخواه"
          aria-pressed="${String(!STORY_TXT_COLORS.includes(current))}"
          style="--picked: ${current}">
          <i></i>
        </button>
        ${STORY_TXT_COLORS.map(
          color => html`
            <button
              class="swatch"
              data-color="${color}"
              aria-label="رنگ"
              aria-pressed="${String(color === current)}"
              style="--c: ${color}"></button>
          `,
        )}
      </div>
    </div>
  `
}

/** `picked` gets each colour that is chosen, also while a finger moves over the spectrum. */
export function storyWireColors(colors: HTMLElement, picked: (color: string) => void): void {
  const bar = $('.sx-spectrum', colors)!
  const any = $('.any', colors)!
  const mark = (chosen: Element): void => press($$('.swatch', colors), chosen)
  $('.sx-row', colors)!.onclick = ({ target }) => {
    const swatch = (target as Element).closest<HTMLElement>('.swatch')
    if (!swatch) return
    mark(swatch)
    bar.hidden = swatch !== any || !bar.hidden
    if (swatch.dataset.color) picked(swatch.dataset.color)
  }
  let box: DOMRect | undefined
  const pick = ({ clientX }: PointerEvent): void => {
    const at = Math.min(1, Math.max(0, (clientX - box!.left) / box!.width))
    const color = storySpectrum(at)
    bar.style.setProperty('--at', `${(at * 100).toFixed(1)}%`)
    for (const shown of [bar, any]) shown.style.setProperty('--picked', color)
    picked(color)
  }
  bar.onpointerdown = event => {
    event.stopPropagation()
    event.preventDefault()
    bar.setPointerCapture(event.pointerId)
    box = bar.getBoundingClientRect()
    mark(any)
    pick(event)
  }
  bar.onpointermove = event => {
    if (box) pick(event)
  }
  bar.onpointerup = bar.onpointercancel = () => {
    box = undefined
  }
}

/** Marks which one of several buttons is chosen. */
export function press(buttons: Iterable<Element>, chosen?: Element | null): void {
  for (const button of buttons) button.setAttribute('aria-pressed', String(button === chosen))
}

const WHITE_TO = 0.06
const BLACK_FROM = 0.94

/** The colour at a place of the spectrum, from 0 to 1. The style sheets' `--spectrum` shows the same. */
export function storySpectrum(at: number): string {
  if (at <= WHITE_TO) return '#ffffff'
  return at >= BLACK_FROM ? '#111111' : storyHex(((at - WHITE_TO) / (BLACK_FROM - WHITE_TO)) * 360, 0.92, 0.55)
}

function storyHex(hue: number, saturation: number, lightness: number): string {
  const spread = saturation * Math.min(lightness, 1 - lightness)
  return `#${[0, 8, 4]
    .map(n => {
      const k = (n + hue / 30) % 12
      const part = lightness - spread * Math.max(-1, Math.min(k - 3, 9 - k, 1))
      return Math.round(part * 255)
        .toString(16)
        .padStart(2, '0')
    })
    .join('')}`
}
