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
/** The server's days begin when they do in Iran, which has no summer time. */
const IRAN_MS = 3.5 * 3_600_000

/** The sums of the last fourteen days; in UTC each `day` reads as it does in Iran. */
export function lastDays(daily: readonly Day[] = []): { day: Date; sum: number }[] {
  const sums = new Map(daily.map(({ d, v }) => [d, Number(v) || 0]))
  return Array.from({ length: DAYS }, (_, at) => {
    const day = new Date(serverNow() * 1000 + IRAN_MS - (DAYS - 1 - at) * DAY_MS)
    return { day, sum: sums.get(day.toISOString().slice(0, 10)) ?? 0 }
  })
}

const dayMonth = new Intl.DateTimeFormat('fa-IR', { day: 'numeric', month: 'numeric', timeZone: 'UTC' })

export function revenueChart(daily?: readonly Day[]): Markup {
  const days = lastDays(daily)
  const peak = Math.max(0, ...days.map(({ sum }) => sum))
  return columns(
    days.map(({ day, sum }) => ({
      label: dayMonth.format(day),
      value: fmtToman(sum),
      percent: Math.max(0, Math.round((sum / (peak || 1)) * 100)),
    })),
    html`
      <b>اوج: ${fmtToman(peak)}</b>
    `,
  )
}
