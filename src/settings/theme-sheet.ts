import { deviceMemory } from '../core/device'
import { $$ } from '../core/dom'
import { faNum } from '../core/format'
import { html, type Markup } from '../core/markup'
import { applyMsgFontSize, MSG_FONT_SIZES, msgFontSize } from '../core/text-size'
import { closeSheet, sheet } from '../core/ui/sheet'
import { toast } from '../core/ui/toast'
import { curTheme, setTheme, THEMES } from './themes'
import './theme-sheet.css'

/** A small chat in a theme's own colours: the attributes give this one element that theme's whole palette. */
const scene = (name: string, base: string): Markup => html`
  <span class="theme-scene" data-theme="${base}" data-theme-name="${name}" aria-hidden="true">
    <i></i>
    <i></i>
  </span>
`

export function themeSheet(onPick?: () => void): void {
  const current = curTheme()
  const cards = Object.entries(THEMES).map(
    ([name, { label, base }]) => html`
      <button class="theme-pick" data-pick="${name}" aria-pressed="${String(name === current)}">
        <span class="theme-scenes">
          ${base === 'system' ? [scene(name, 'light'), scene(name, 'dark')] : scene(name, base)}
        </span>
        ${label}
      </button>
    `,
  )
  sheet(
    html`
      <h2>انتخاب تم</h2>
      <div class="theme-grid">${cards}</div>
    `,
    () => {
      for (const card of $$('.theme-grid [data-pick]')) {
        card.addEventListener('click', () => {
          setTheme(card.dataset.pick!)
          closeSheet()
          toast('تم تغییر کرد')
          onPick?.()
        })
      }
    },
  )
}

/** The picked size shows at once everywhere, in the preview too, so the sheet needs no save button. */
export function fontSizeSheet(onDone?: (pixels: number) => void): void {
  const current = msgFontSize()
  const sizes = MSG_FONT_SIZES.map(
    pixels => html`
      <button
        role="radio"
        data-size="${pixels}"
        aria-checked="${String(pixels === current)}"
        style="font-size: ${pixels}px">
        ${faNum(pixels)}
      </button>
    `,
  )
  sheet(
    html`
      <h2>اندازهٔ متن پیام</h2>
      <div class="text-preview">
        <p>سلام! این پیش‌نمایشِ متنِ پیام‌هاست.</p>
        <p class="own">عالیه، خوانا شد 👌</p>
      </div>
      <div class="text-sizes" role="radiogroup" aria-label="اندازهٔ متن">${sizes}</div>
    `,
    () => {
      const buttons = $$('.text-sizes [data-size]')
      for (const button of buttons) {
        button.addEventListener('click', () => {
          const pixels = Number(button.dataset.size)
          deviceMemory.set('msgFontSize', String(pixels))
          applyMsgFontSize(pixels)
          for (const one of buttons) one.setAttribute('aria-checked', String(one === button))
          onDone?.(pixels)
        })
      }
    },
  )
}
