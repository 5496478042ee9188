// What a screen shows when it has nothing to show: empty, failed, offline, loading; and how old a copy is.
import { serverNow } from '../clock'
import { faNum } from '../format'
import { html, NOTHING, type Markup } from '../markup'
import { icon } from './icons'

const HOUR = 60
const DAY = 1440

function age(minutes: number): string {
  if (minutes < HOUR) return `${faNum(minutes)} دقیقه پیش`
  return minutes < DAY ? `${faNum(Math.round(minutes / HOUR))} ساعت پیش` : `${faNum(Math.round(minutes / DAY))} روز پیش`
}

/** Says how old the copy on screen is; `at` is in milliseconds, 0 for none. */
export function staleChip(at?: number | null): Markup {
  if (!at) return NOTHING
  return html`
    <span class="stale-chip">
      آخرین به‌روزرسانی: ${age(Math.max(1, Math.round((serverNow() * 1000 - at) / 60_000)))}
    </span>
  `
}

/** Neither the server nor a copy on this device. */
export function offlineEmpty(what: string): Markup {
  return html`
    <div class="empty offline-empty">
      <span class="empty-art" aria-hidden="true">📴</span>
      <h3>${what}</h3>
      <p>به اینترنت که وصل شدی خودکار به‌روز می‌شود</p>
    </div>
  `
}

/** Nothing here yet: a drawing, a line and the next step. */
export function emptyState({
  icon: art,
  title,
  line,
  action,
}: {
  icon: Markup
  title: string
  line?: string
  action?: Markup
}): Markup {
  return html`
    <div class="empty">
      <span class="empty-art">${art}</span>
      <h3>${title}</h3>
      ${
        line &&
        html`
          <p>${line}</p>
        `
      }
      ${action}
    </div>
  `
}

/** Loading failed; the screen wires the button (`data-retry`). */
export function failedState(line = 'اینترنت را بررسی کن و دوباره بزن.'): Markup {
  return html`
    <div class="empty">
      <span class="empty-art warn">${icon('cloud-alert')}</span>
      <h3>بارگذاری نشد</h3>
      <p>${line}</p>
      <button class="button soft" data-retry>${icon('refresh-cw')}دوباره</button>
    </div>
  `
}

/** Rows with a picture and two lines, as they will come. */
export function skeletonRows(count: number): Markup {
  const row = (at: number): Markup => html`
    <div class="row" style="--line-from: 72px">
      <span class="skeleton" style="width: 44px; height: 44px; border-radius: 50%"></span>
      <span class="row-body">
        <span class="skeleton" style="width: ${34 + ((at * 17) % 25)}%; height: 13px; margin-block-end: 9px"></span>
        <span class="skeleton" style="width: ${62 + ((at * 11) % 23)}%; height: 11px"></span>
      </span>
    </div>
  `
  return html`
    <div class="rows" role="status" aria-busy="true" aria-label="در حال بارگذاری…">
      ${Array.from({ length: count }, (_, at) => row(at))}
    </div>
  `
}
