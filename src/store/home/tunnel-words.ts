// What the switch says of a running tunnel.
import { app } from '../../core/app'
import { html, type Markup } from '../../core/markup'
import { icon } from '../../core/ui/icons'
import { wordsLine } from '../../core/ui/words-line'
import type { Situation } from './situation'
import type { Words } from './switch-table'
import type { Tunnel } from './switch-state'

// The engine measures its exit anew after each change of server; until it has a name again, the last one stands.
let lastName = ''
let lastFlag = ''

export function forgetExit(): void {
  lastName = lastFlag = ''
}
export const exitFlag = (): string => lastFlag

export const statusText = (now: Tunnel | undefined): string => (now && app.vpnStatusLine(now).text) || 'وصل شو'

export function connecting(now: Tunnel | undefined): Words {
  const lost = now?.phase === 'offline' || now?.phase === 'searching'
  const hope =
    now?.phase === 'offline'
      ? 'با برگشتنِ اینترنت، خودش وصل می‌شود'
      : now?.splitIran
        ? 'سایت‌های ایرانی همچنان باز می‌شوند'
        : 'خودش دوباره امتحان می‌کند'
  return {
    status: statusText(now),
    second: lost ? 'برای قطع بزن' : 'برای لغو بزن',
    third: lost ? hope : 'چند لحظه…',
  }
}

export function connected(now: Tunnel | undefined, { service }: Situation): Words {
  const name = app.VPN.engine2() ? now?.label : app.VPN.server() || now?.label || service?.note
  lastName = name || lastName
  lastFlag = app.countryFlag(now?.country ?? '') || lastFlag
  return {
    status: statusText(now),
    second:
      lastName || lastFlag
        ? html`
            <bdi>${wordsLine(lastName)}</bdi>
            ${' '} ${!lastName.includes(lastFlag) && lastFlag}
          `
        : undefined,
    third: html`
      <span class="traffic">
        ${traffic('arrow-down', 'دانلود', now?.down)} ${traffic('arrow-up', 'آپلود', now?.up)}
      </span>
    `,
  }
}

function traffic(arrow: string, label: string, bytes = 0): Markup {
  const [figure, unit] = app.vpnBytes(bytes)
  return html`
    <span>
      ${icon(arrow)} ${label} ${' '}
      <b>
        ${figure} ${' '}
        <bdi>${unit}</bdi>
      </b>
    </span>
  `
}
