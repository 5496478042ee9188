import { html, type Markup } from '../markup'

/** The tiny markup of texts that administrators write: "# " begins a heading, "**" stands around bold words. */
export function mdLite(text?: string | null): Markup {
  const bold = (line: string): Markup[] =>
    line.split(/\*\*(.+?)\*\*/).map((part, at) =>
      at % 2
        ? html`
            <b>${part}</b>
          `
        : html`
            ${part}
          `,
    )
  const lines = (text ?? '').split('\n').map(line =>
    /^# ./.test(line)
      ? html`
          <h3>${bold(line.slice(2))}</h3>
        `
      : html`
          ${bold(line)}
        `,
  )
  return html`
    ${lines.map((line, at) =>
      at
        ? html`
            <br />
            ${line}
          `
        : line,
    )}
  `
}
