// For each situation: what stands there, what a tap on the globe does, and what the card under it offers.
import { app } from '../../core/app'
import { IS_EN } from '../../core/build'
import { html, NOTHING, type Markup } from '../../core/markup'
import { S } from '../../core/state'
import { I, icon } from '../../core/ui/icons'
import { wordsLine } from '../../core/ui/words-line'
import { whyOver } from './connect-links'
import { buyCard, quotaHtml, quotaSkeleton, renew, replacedCard, stepCard, toStore } from './quota-card'
import { mayBeOver } from './connects-with'
import type { Situation } from './situation'
import { hasEngine, held, liveFigures, onItsWay, type Tunnel } from './switch-state'

interface Words {
  status: string
  second?: Markup | string | undefined
  third?: Markup | string
}

/** What a tap on the globe may do; `switch.ts` does it. */
export type Deed =
  | 'signIn'
  | 'connect'
  | 'change'
  | 'copy'
  | 'end'
  | 'store'
  | 'configs'
  | 'ask'
  | 'early'
  | 'retry'
  | 'nothing'

interface Row extends Words {
  tap: Deed
  /** The tap in words, for who doesn't see the globe. */
  does: string
  card: Markup
}

const CONNECT = IS_EN ? 'Connect' : 'اتصال'
const NO_SERVICE = 'برای وصل شدن یک سرویس لازم داری'
const TO_STORE = { tap: 'store', does: 'خرید سرویس' } as const
const OVER = { ...TO_STORE, status: 'تمام شد' }

/** How long the switch says that the link was copied. */
const COPIED_MS = 4000

/** A service that works, or will as soon as its owner is known. */
function onward(now: Tunnel | undefined): Omit<Row, 'card'> {
  if (hasEngine())
    return {
      status: statusText(now),
      third: (now?.error && app.vpnReason(now.error).slice(0, 90)) || 'آماده — برای اتصال بزن',
      tap: 'connect',
      does: CONNECT,
    }
  const words =
    Date.now() - held.copiedAt < COPIED_MS
      ? { status: 'کپی شد', third: 'حالا در برنامهٔ VPN بازش کن' }
      : { status: 'کپی کانفیگ', third: 'کانفیگ را بگیر و در برنامهٔ VPN بگذار' }
  return { ...words, tap: 'copy', does: 'کپی کانفیگ' }
}

function quota({ service, next }: Situation): Markup {
  const live = liveFigures(service!.id)
  return live === undefined ? quotaSkeleton() : quotaHtml(service!, live, !!next)
}

const ROWS: Record<Situation['name'], (at: Situation, now: Tunnel | undefined) => Row> = {
  guest: () => {
    const [status, does, title, line] = hasEngine()
      ? ['متصل شو', CONNECT, 'اینترنتِ آزاد، با یک لمس', 'ثبت‌نام چند ثانیه است — بعدش مستقیم وصل می‌شوی']
      : [
          'لینکِ اتصال بگیر',
          'لینکِ اتصال بگیر',
          'اینترنتِ آزاد، در برنامهٔ VPN خودت',
          'ثبت‌نام چند ثانیه است — بعدش لینکِ اتصالت آماده است',
        ]
    const third = html`
      <b>${S.ui?.hero_title || title}</b>
      <span>${S.ui?.hero_sub || line}</span>
    `
    return { status, third, tap: 'signIn', does, card: NOTHING }
  },
  reading: (_, now) => ({ ...onward(now), tap: 'early', card: quotaSkeleton() }),
  unread: (_, now) => ({
    ...onward(now),
    tap: 'early',
    card: stepCard(
      'بارگذاری نشد',
      'اینترنت را بررسی کن و دوباره بزن.',
      html`
        <button class="button soft" data-do="retry">${I.refresh}دوباره</button>
      `,
    ),
  }),
  // Nobody is told to buy while a test account is being made.
  preparing: () => ({
    status: 'چند لحظه…',
    second: held.doing === 'making' ? 'اکانتِ تستت در حال ساخت است' : 'سرویس‌هایت بررسی می‌شود',
    tap: 'nothing',
    does: 'چند لحظه…',
    card: quotaSkeleton(),
  }),
  onItsWay: ({ service }) => ({
    status: 'چند لحظه…',
    second: `${onItsWay(service)!.name} ${onItsWay(service)!.money ? 'پرداخت شده' : 'در حال انجام'} است.`,
    tap: 'retry',
    does: 'دوباره',
    card: stepCard('در راه است', 'همین که آماده شد، از همین‌جا وصل می‌شوی.'),
  }),
  empty: () => ({
    ...TO_STORE,
    status: 'خرید سرویس',
    second: NO_SERVICE,
    card: buyCard('هنوز سرویسی نداری', 'یک پلن بگیر و همان لحظه از همین‌جا وصل شو.', toStore('دیدن پلن‌ها'), false),
  }),
  unpicked: () => ({
    status: 'انتخاب سرویس',
    tap: 'ask',
    does: 'انتخاب سرویس',
    card: stepCard(
      'کدام سرویس مالِ خودت است؟',
      'یکی را انتخاب کن تا حجمِ مشتری‌هایت مصرف نشود.',
      html`
        <button class="button main" data-do="services">انتخاب سرویس</button>
      `,
    ),
  }),
  ready: (at, now) => ({ ...onward(now), card: quota(at) }),
  // Switched off is not used up: nobody should pay for a renewal to get it back.
  paused: at => ({
    status: 'غیرفعال',
    second: whyOver(at.service),
    tap: 'configs',
    does: 'کانفیگ‌های من',
    card: quota(at),
  }),
  testOver: ({ service }) => ({
    ...OVER,
    second: whyOver(service),
    card: buyCard('اکانتِ تست تمام شد', 'اگر راضی بودی، با یک سرویسِ کامل همین‌جا ادامه بده.', toStore('خرید سرویس')),
  }),
  over: at => ({
    ...OVER,
    second: 'این سرویس تمام شده — تمدیدش کن',
    card:
      liveFigures(at.service!.id) === null
        ? buyCard('این سرویس تمام شده', 'تمدیدش کن یا سرویسِ دیگری بگیر.', renew('main', 'تمدید سرویس'))
        : quota(at),
  }),
  outgrown: (at, now) => ({ ...onward(now), card: replacedCard(at.next) }),
  replaced: ({ service, next }) => ({
    ...OVER,
    ...(next && { status: 'وصل شو' }),
    second: whyOver(service),
    card: replacedCard(next, next && 'روی کره بزنی، با این وصل می‌شوی.'),
  }),
  gone: () => ({
    ...OVER,
    second: whyOver(undefined),
    card: buyCard('این سرویس تمام شده', NO_SERVICE, toStore('دیدن پلن‌ها')),
  }),
  elsewhere: (_, now) => ({
    ...onward(now),
    card: stepCard('سرویسِ این اتصال در این حساب نیست', 'قطعش کنی، سرویسِ همین حساب اینجا می‌آید.'),
  }),
}

/** What the switch is at this moment; `tone` chooses its colour. */
export function rowOf(at: Situation, now: Tunnel | undefined): Row & { tone: string } {
  const row = ROWS[at.name](at, now)
  const tone = (hasEngine() && now && app.vpnStatusLine(now).tone) || ''
  if (at.state !== 'connected' && at.state !== 'connecting') {
    lastName = lastFlag = ''
    return { ...row, tone: at.state === 'idle' ? tone : '' }
  }
  const end = { tap: 'end', does: at.state === 'connected' ? 'قطعِ اتصال' : 'لغوِ اتصال' } as const
  // One tap leaves a tunnel that leads nowhere for one that works.
  if (at.name === 'replaced' && at.next)
    return { ...row, tap: 'change', does: CONNECT, third: 'آماده — برای اتصال بزن', tone: '' }
  // Whatever the engine still hopes: the service under its tunnel is over, and only a tap ends the tunnel.
  if (at.isOver) return { ...row, ...end, third: 'برای قطع بزن', tone: 'bad' }
  return { ...row, ...end, ...(at.state === 'connected' ? connected : connecting)(now, at), tone }
}

// The engine measures its exit anew after each change of server; until it has a name again, the last one stands.
let lastName = ''
let lastFlag = ''

export const exitFlag = (): string => lastFlag

const statusText = (now: Tunnel | undefined): string => (now && app.vpnStatusLine(now).text) || 'وصل شو'

function connecting(now: Tunnel | undefined, { service }: Situation): Words {
  const lost = now?.phase === 'offline' || now?.phase === 'searching'
  const hope =
    now?.phase === 'offline'
      ? 'با برگشتنِ اینترنت، خودش وصل می‌شود'
      : service && mayBeOver(service)
        ? 'شاید این سرویس تمام شده باشد'
        : now?.splitIran
          ? 'سایت‌های ایرانی همچنان باز می‌شوند'
          : 'خودش دوباره امتحان می‌کند'
  return {
    status: statusText(now),
    second: lost ? 'برای قطع بزن' : 'برای لغو بزن',
    third: lost ? hope : 'چند لحظه…',
  }
}

function connected(now: Tunnel | undefined, { service }: Situation): Words {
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
