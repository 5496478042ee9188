// Numbers as staff type and read them.
import { serverNow } from '../../core/clock'
import { faMoney, faNum, fmtDate } from '../../core/format'
import { foldDigits } from '../../core/text'

/** Any value as text with ASCII digits. */
export function normDigits(value: unknown): string {
  return value == null ? '' : foldDigits(String(value as string))
}

/** More digits than any sum has would no longer be exact. */
const MOST_DIGITS = 15

/** The digits of a text as a whole number; a point in it is no point. */
export function admInt(value: unknown): number {
  return Number(normDigits(value).replace(/\D/g, '').slice(0, MOST_DIGITS)) || 0
}

export function admFaGroup(value: unknown): string {
  return faMoney(value).replaceAll(',', '٬')
}

/** As people write it, with the Persian point. */
export function faDecimal(value: number | string): string {
  return faNum(value).replace('.', '٫')
}

const scaled = (amount: number, by: number, places: number): string => faDecimal(Number((amount / by).toFixed(places)))

/** A sum in words, below the field that it is typed into. */
export function admMoneyWords(value: unknown, unit = 'تومان'): string {
  const amount = Math.round(Number(value) || 0)
  if (amount <= 0) return ''
  const words =
    amount >= 999_500_000
      ? `${scaled(amount, 1e9, 2)} میلیارد`
      : amount >= 999_500
        ? `${scaled(amount, 1e6, 2)} میلیون`
        : amount >= 1000
          ? `${scaled(amount, 1000, 1)} هزار`
          : faNum(amount)
  return `یعنی ${words} ${unit}`
}

const MINUTE = 60
const HOUR = 3600
const DAY = 86_400

/** How long ago something happened. */
export function admAgo(unixSeconds?: number | null): string {
  if (!unixSeconds) return ''
  const age = Math.max(0, Math.floor(serverNow()) - unixSeconds)
  if (age < MINUTE) return 'همین الان'
  if (age < HOUR) return `${faNum(Math.floor(age / MINUTE))} دقیقه پیش`
  if (age < DAY) return `${faNum(Math.floor(age / HOUR))} ساعت پیش`
  return age < 7 * DAY ? `${faNum(Math.floor(age / DAY))} روز پیش` : fmtDate(unixSeconds)
}
