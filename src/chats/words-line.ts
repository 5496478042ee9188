import { html, type Markup } from '../core/markup'

const NAMED = /((?:^|\s)@\w{3,32})/

/** A preview's words, with each @name kept in one piece: within Persian words "@mina" would read "mina@". */
export function wordsLine(text: string): Markup {
  return html`${text.split(NAMED).map((piece, at) => at % 2 ? html`${piece.startsWith('@') ? '' : ' '}<bdi dir="ltr">${piece.trim()}</bdi>` : piece)}`
}
