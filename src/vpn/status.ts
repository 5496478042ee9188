// The tunnel in words, figures and flags.
import { faNum } from '../core/format'
import { isPersian } from '../core/text'
import { vpnLegacyState, type TunnelState } from './phases'

type Now = Partial<TunnelState>
/** Chooses nothing but the colour. */
type Tone = 'busy' | 'ok' | 'warn' | 'bad' | 'idle'
export interface StatusLine {
  tone: Tone
  text: string
}

const count = ({ done = 0, total = 0 }: Now): string =>
  total > 0 ? ` (${faNum(Math.min(done, total))} از ${faNum(total)})` : ''

const LINES: Partial<Record<string, [Tone, string | ((now: Now) => string)]>> = {
  measuring: [
    'busy',
    now => `${now.step === 'download' ? 'در حال امتحانِ سرعتِ بهترین‌ها…' : 'در حال پیدا کردن بهترین سرور…'}${count(now)}`,
  ],
  connecting: ['busy', ({ consent }) => (consent ? 'منتظرِ اجازهٔ VPN…' : 'در حال اتصال…')],
  connected: ['ok', 'وصل هستی'],
  switching: ['ok', 'در حال رفتن به سرور بهتر…'],
  weak: ['warn', 'وصل هستی، ولی اتصال ضعیف است'],
  searching: ['warn', 'سرورها جواب نمی‌دهند — دوباره می‌گردیم…'],
  offline: ['bad', 'اینترنتِ گوشی قطع است'],
  error: ['bad', 'وصل نشد — دوباره بزن'],
}

export function vpnStatusLine(now: Now = {}): StatusLine {
  const [tone, words] = LINES[now.phase ?? ''] ?? ['idle', 'وصل شو']
  return { tone, text: typeof words === 'string' ? words : words(now) }
}

/** A failure without what the engine adds in its own language: that is for support, who finds it in the failure's sheet. */
export function vpnReason(failure: string): string {
  if (failure && !isPersian(failure)) return 'اتصال به مشکل خورد'
  return failure.replace(/: [^\u0600-\u06FF]+$/, '')
}

/** While it changes servers or the link is weak, traffic still flows. */
export function vpnLook(phase: string): 'connected' | 'connecting' | 'idle' {
  return vpnLegacyState(phase) || 'idle'
}

const UNITS: [string, number][] = [
  ['GB', 2 ** 30],
  ['MB', 2 ** 20],
  ['KB', 2 ** 10],
]

export function vpnBytes(bytes: number): [figure: string, unit: string] {
  const amount = Math.max(0, Number(bytes) || 0)
  const [unit, size] = UNITS.find(([, least]) => amount >= least) ?? ['B', 1]
  const figure = amount / size
  return [faNum(figure, unit === 'B' || figure >= 100 ? 0 : 1), unit]
}

/** Where tunnels come out. Any other code shows no flag rather than perhaps a wrong one. */
const COUNTRIES =
  'DE NL FR GB US FI SE NO DK PL TR AE RU CA IT ES CH AT CZ RO LT LV EE BG HU SG JP KR HK IN AM GE KZ QA IR'.split(' ')
const FIRST_REGIONAL = 0x1f1e6 - 65

export function countryFlag(code: string | undefined): string {
  const country = (code ?? '').toUpperCase()
  return COUNTRIES.includes(country)
    ? String.fromCodePoint(FIRST_REGIONAL + country.charCodeAt(0), FIRST_REGIONAL + country.charCodeAt(1))
    : ''
}
