// Sums of a top-up: people type Rial, as their bank does, and the wallet counts Toman.
import { IS_EN } from '../../core/build'
import { faMoney, faNum } from '../../core/format'
import { foldDigits } from '../../core/text'
import type { PayInfo } from './wallet-records'

/** The typed sum in whole Rial, whichever digits and separators it was typed with; 0 when it is none. */
export function rialOf(typed: string): number {
  const text = foldDigits(typed).replace(/[\s\p{Cf},،٬'’]/gu, '')
  // Some keyboards part thousands with a point; any other point begins a fraction.
  const [, whole = ''] = /^(\d{1,3}(?:[.٫]\d{3})+|\d+)(?:[.٫]\d*)?$/.exec(text) ?? []
  return Number(whole.replace(/[.٫]/g, ''))
}

export const tomanOf = (rial: number): number => Math.floor(rial / 10)

export const leastTopup = ({ min_topup }: PayInfo): number => min_topup || 10_000

/** The Rial that the field begins with when these Toman are missing. */
export function rialFor(missing: number, info: PayInfo): number {
  return Math.max(leastTopup(info), Math.ceil(missing)) * 10
}

export function presetsOf(info: PayInfo): number[] {
  const presets = info.topup_presets?.length ? info.topup_presets : [50_000, 100_000, 200_000, 500_000]
  return presets.filter(toman => toman >= leastTopup(info))
}

/** A round sum as it is spoken. */
export function tomanShort(toman: number): string {
  if (IS_EN) return faMoney(toman)
  if (toman >= 1e6 && toman % 1e5 === 0) return `${faNum(toman / 1e6)} میلیون`
  return toman >= 1000 && toman % 1000 === 0 ? `${faNum(toman / 1000)} هزار` : faMoney(toman)
}
