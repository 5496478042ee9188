// Short facts in one line.
import { faNum, fmtToman } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import type { Service } from '../../store/records'
import type { ProPeriod } from './records'

/** Each fact has its own direction, or Latin letters and Persian digits would swap places with their neighbours. */
export function facts(list: readonly (string | false | undefined)[]): Markup {
  return html`
    ${list.filter(Boolean).map(
      (fact, at) => html`
        ${at > 0 && ' · '}
        <bdi dir="rtl">${fact}</bdi>
      `,
    )}
  `
}

const KIND: Record<string, string | undefined> = { regular: 'بین‌الملل', national: 'ملی' }

export function serviceFacts({ service_type = '' as never, gb, days = 0, price }: Service): string[] {
  return [
    KIND[service_type] ?? service_type,
    gb > 0 ? `${faNum(gb)} گیگ` : 'نامحدود',
    days > 0 ? `${faNum(days)} روز` : 'بدونِ انقضا',
    fmtToman(price),
  ]
}

const SOURCES: Record<string, string | undefined> = {
  wallet: 'خرید',
  admin: 'هدیهٔ مدیر',
  gift: 'هدیهٔ کاربر',
  revoke: 'لغو',
}

export function periodFacts({ source, days, price = 0, actor }: ProPeriod): string[] {
  return [
    SOURCES[source] ?? source,
    days ? `${faNum(days)} روز` : '',
    price > 0 ? fmtToman(price) : '',
    actor ? `توسطِ ${actor}` : '',
  ].filter(Boolean)
}
