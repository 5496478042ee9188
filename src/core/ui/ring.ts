// How far a file's way up or down has come: a ring with a button in its middle, and on an upload a caption.
// States are classes of the message's row: `xf-wait` (turns, no progress to show), `xf-sending` (all is up), `upfailed`.
import { $ } from '../dom'
import { faNum } from '../format'
import { html, type Markup } from '../markup'
import { I } from './icons'

/** The length of the arc. A ring of another size names its own in `data-c`. */
export const XF_C = 144.5

const KIB = 1024
const MIB = 1_048_576

const percent = (value: number): number => Math.min(100, Math.max(0, value || 0))

/** A ring at 0 %. It holds a button, so whatever holds the ring can't be one. The button's action is its `onclick`. */
export function xferRing(cancelable = false): Markup {
  return html`
    <span class="xfer">
      <svg viewBox="0 0 50 50" aria-hidden="true">
        <circle cx="25" cy="25" r="23" />
        <circle class="xf-fg" cx="25" cy="25" r="23" stroke-dasharray="${XF_C}" stroke-dashoffset="${XF_C}" />
      </svg>
      ${
        cancelable
          ? html`
              <button type="button" class="xf-btn" aria-label="لغو">${I.x}</button>
            `
          : html`
              <button type="button" class="xf-btn" aria-label="دانلود">${I.dl}</button>
            `
      }
    </span>
  `
}

/** Moves the ring inside `node`, if there is one. */
export function setXfer(node: Element | null | undefined, pct: number): void {
  const arc = node?.querySelector<SVGElement>('.xf-fg')
  if (!arc) return
  const length = Number(arc.dataset.c) || XF_C
  arc.style.strokeDashoffset = String(length * (1 - percent(pct) / 100))
}

/** How much of an upload is up. */
export function xferCap(pct: number, total: number): string {
  const done = (total * percent(pct)) / 100
  const mebibytes = (bytes: number): string => faNum(bytes / MIB, 1)
  const kibibytes = (bytes: number): string => faNum(Math.max(1, Math.round(bytes / KIB)))
  return total >= MIB
    ? `${mebibytes(done)} از ${mebibytes(total)} مگابایت`
    : `${kibibytes(done)} از ${kibibytes(total)} کیلوبایت`
}

/** Writes it on the message's picture, else into its file box. At 0 % the ring turns and the caption stays. */
export function xferCaption(node: Element | null | undefined, pct: number, total?: number): void {
  if (!node || !total || !(pct > 0) || node.classList.contains('xf-sending')) return
  const caption = $('.xf-cap', node) ?? $('.f-size', node)
  if (caption) caption.textContent = xferCap(pct, total)
}

/** Every byte is up and the server hasn't answered: nothing can be cancelled any more. */
export function xferSending(node?: Element | null): void {
  if (!node) return
  node.classList.add('xf-sending', 'xf-wait')
  const button = $('.xf-btn', node)
  if (button) {
    button.replaceChildren()
    button.onclick = event => event.stopPropagation()
    button.setAttribute('aria-label', 'در حال ارسال')
    button.setAttribute('aria-disabled', 'true')
  }
  const caption = $('.xf-cap', node)
  if (caption) caption.textContent = 'در حال ارسال…'
}
