import { html, type Markup } from '../markup'

const LATIN = /((?:^|\s)(?:@\w{3,32}|https?:\/\/\S+))/

/** Somebody's words on one line, with each @name and address kept in one piece: within Persian words "@mina" would read "mina@", and at their beginning it would turn them around. */
export function wordsLine(text: string): Markup {
  return html`${text.split(LATIN).map((piece, at) => at % 2 ? html`${/^\s/.test(piece) && ' '}<bdi dir="ltr">${piece.trim()}</bdi>` : piece)}`
}
