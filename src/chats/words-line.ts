import { html, type Markup } from '../core/markup'

const NAMED = /((?:^|\s)@\w{3,32})/

/** Words on one line. Within Persian ones the sign of a @name would change sides. */
export function wordsLine(text: string): Markup {
  return html`${text.split(NAMED).map((piece, at) => at % 2 ? html`${piece.startsWith('@') ? '' : ' '}<bdi dir="ltr">${piece.trim()}</bdi>` : piece)}`
}
