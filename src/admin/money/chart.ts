// Columns that compare days.
import { serverNow } from '../../core/clock'
import { fmtToman } from '../../core/format'
import { html, type Markup } from '../../core/markup'

export interface Day {
  d: string
  v: number
}
interface Column {
  label: string
  value: string
  percent: number
}

export function columns(list: readonly Column[], middle?: Markup): Markup {
  const [first, last] = [list[0], list[list.length - 1]]
  return html`
    <section class="card">
      <div class="adm-bars" role="img" aria-label="${list.map(({ label, value }) => `${label}: ${value}`).join('، ')}">
        ${list.map(
          ({ label, value, percent }) => html`
            <span title="${label}: ${value}"><i style="height: ${percent}%"></i></span>
          `,
        )}
      </div>
      <div class="adm-bars-line">
        <span>${first?.label}</span>
        ${middle}
        ${
          list.length > 1 &&
          html`
            <span>${last?.label}</span>
          `
        }
      </div>
    </section>
  `
}

const DAYS = 14
const DAY_MS = 86_400_000
/** The key names a day of UTC, and so does what stands below it. */
const dayMonth = new Intl.DateTimeFormat('fa-IR', { day: 'numeric', month: 'numeric', timeZone: 'UTC' })

/** The last fourteen days. */
export function revenueChart(daily: readonly Day[] = []): Markup {
  const sums = new Map(daily.map(({ d, v }) => [d, Number(v) || 0]))
  const days = Array.from({ length: DAYS }, (_, at) => {
    const day = new Date(serverNow() * 1000 - (DAYS - 1 - at) * DAY_MS)
    return { label: dayMonth.format(day), sum: sums.get(day.toISOString().slice(0, 10)) ?? 0 }
  })
  const peak = Math.max(0, ...days.map(({ sum }) => sum))
  return columns(
    days.map(({ label, sum }) => ({
      label,
      value: fmtToman(sum),
      percent: Math.max(0, Math.round((sum / (peak || 1)) * 100)),
    })),
    html`
      <b>اوج: ${fmtToman(peak)}</b>
    `,
  )
}
