// Dial codes of the registration form, and one international number out of its two fields.
import { attributes, html, type Markup } from '../../core/markup'
import { foldDigits } from '../../core/text'

/** The first one is preselected. */
const DIAL_CODES: readonly (readonly [flag: string, country: string, code: string])[] = [
  ['🇮🇷', 'ایران', '98'],
  ['🇺🇸', 'آمریکا', '1'],
  ['🇨🇦', 'کانادا', '1'],
  ['🇬🇧', 'انگلیس', '44'],
  ['🇩🇪', 'آلمان', '49'],
  ['🇦🇪', 'امارات', '971'],
  ['🇹🇷', 'ترکیه', '90'],
  ['🇴🇲', 'عمان', '968'],
  ['🇶🇦', 'قطر', '974'],
  ['🇰🇼', 'کویت', '965'],
  ['🇸🇪', 'سوئد', '46'],
  ['🇳🇱', 'هلند', '31'],
  ['🇫🇷', 'فرانسه', '33'],
  ['🇦🇺', 'استرالیا', '61'],
  ['🇮🇶', 'عراق', '964'],
  ['🇦🇫', 'افغانستان', '93'],
  ['🇬🇪', 'گرجستان', '995'],
  ['🇦🇲', 'ارمنستان', '374'],
  ['🇦🇹', 'اتریش', '43'],
  ['🇮🇹', 'ایتالیا', '39'],
  ['🇪🇸', 'اسپانیا', '34'],
  ['🇳🇴', 'نروژ', '47'],
  ['🇩🇰', 'دانمارک', '45'],
  ['🇧🇪', 'بلژیک', '32'],
  ['🇨🇭', 'سوئیس', '41'],
  ['🇲🇾', 'مالزی', '60'],
  ['🇯🇵', 'ژاپن', '81'],
  ['🇮🇳', 'هند', '91'],
]

/** The picker's rows: flag and code, so that it stays narrow. */
export function ccOptionsShort(): Markup {
  return html`
    ${DIAL_CODES.map(
      ([flag, , code], at) => html`
        <option value="${code}" ${at === 0 && attributes` selected`}>${flag} +${code}</option>
      `,
    )}
  `
}

const typed = (id: string): string =>
  foldDigits((document.getElementById(id) as HTMLInputElement | null)?.value ?? '').replace(/\D/g, '')

/** "+98912…" from the picker and the local number, given by their element ids; empty when there is no number. */
export function combineCC(ccId: string, phoneId: string): string {
  const number = typed(phoneId).replace(/^0+/, '')
  return number && `+${typed(ccId) || '98'}${number}`
}

/** The same for whoever may have typed the country's code too, even with the zero that belongs to numbers without one. */
export function wholeNumber(ccId: string, phoneId: string): string {
  // A number copied from an address book brings along signs that nobody sees.
  const given = foldDigits((document.getElementById(phoneId) as HTMLInputElement | null)?.value ?? '').replace(
    /[^\d+]/g,
    '',
  )
  return (/^(\+|00)/.test(given) ? `+${typed(phoneId).replace(/^0+/, '')}` : combineCC(ccId, phoneId)).replace(
    /^\+98(?:98)?0?(?=9\d{9}$)/,
    '+98',
  )
}
