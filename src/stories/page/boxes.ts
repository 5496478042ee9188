// The boxes behind the lines of a text. Browsers differ in their own: where two scripts meet, some lack their sides, or fall apart.
import { $$ } from '../../core/dom'
import { element, html } from '../../core/markup'

interface Place {
  left: number
  right: number
  top: number
  bottom: number
}

/** Where the lines of these words lie. */
function linesOf(words: Element): Place[] {
  const lines: Place[] = []
  for (const { left, right, top, bottom } of words.getClientRects()) {
    const line = lines.at(-1)
    if (line && top < (line.top + line.bottom) / 2)
      Object.assign(line, { left: Math.min(line.left, left), right: Math.max(line.right, right) })
    else lines.push({ left, right, top, bottom })
  }
  return lines
}

/** To be called when the texts have come onto the screen. Measured in their letters' size, the boxes follow every change of it. */
export function boxLines(texts: readonly HTMLElement[]): void {
  for (const text of texts) {
    // Neither turned nor scaled, it can be measured.
    text.style.transform = 'none'
    const corner = text.getBoundingClientRect()
    const size = parseFloat(getComputedStyle(text).fontSize)
    const em = (length: number): string => `${(length / size).toFixed(3)}em`
    text.append(
      ...$$('span', text)
        .flatMap(linesOf)
        .map(({ left, right, top, bottom }) =>
          element(html`
            <i
              style="left: ${em(left - corner.left)}; top: ${em(top - corner.top)}; width: ${em(right - left)}; height: ${em(bottom - top)}"></i>
          `),
        ),
    )
    text.style.transform = ''
  }
}
