import { html, type Markup } from '../markup'

/** How much of a month's volume is used up. */
export function proBar(used = 0, limit?: number | null): Markup {
  if (typeof limit !== 'number')
    return html`
      <span class="meter endless"><span></span></span>
    `
  const part = limit > 0 ? Math.min(100, Math.round((used / limit) * 100)) : 100
  return html`
    <span
      class="meter ${part >= 100 ? 'bad' : part >= 80 && 'warn'}"
      role="meter"
      aria-valuenow="${part}"
      aria-valuemin="0"
      aria-valuemax="100"
      aria-label="حجمِ این ماه">
      <span style="width: ${used ? Math.max(3, part) : part === 100 ? 100 : 0}%"></span>
    </span>
  `
}
