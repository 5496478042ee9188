// What is chosen of a card, how many, and what that costs now.
import { faNum } from '../../core/format'
import { total } from '../../core/pure/shop-rules'
import type { ServiceCard, ServiceOption } from '../types'

const OURS = 'پیشنهادِ ما'
const NEW_RATE = 'قیمت با نرخِ جدیدِ دلار به‌روز شد — اگر موافقی دوباره بزن'

const firstOn = (options: ServiceOption[]): ServiceOption | undefined => {
  const onSale = options.filter(({ soldout }) => !soldout)
  return onSale.find(({ badge }) => badge === OURS) ?? onSale[0]
}
export const mostOf = ({ qmax, left = qmax }: ServiceOption): number => Math.min(qmax, left)

export class Choice {
  option: ServiceOption | undefined
  count: number
  /** Totals that the server has named in place of ours. Each counts for as long as ours stays what it was. */
  private readonly named = new Map<string, { ours: number; price: number }>()

  constructor(
    public card: ServiceCard,
    preselected?: string,
  ) {
    this.option = card.options.find(({ id, soldout }) => id === preselected && !soldout) ?? firstOn(card.options)
    this.count = this.option?.qmin ?? 1
  }

  /** Null while nothing is on sale. */
  get price(): number | null {
    const { card, option, count } = this
    if (!option) return null
    const ours = total(card, option, count)
    const theirs = this.named.get(`${option.id}:${count}`)
    return theirs?.ours === ours ? theirs.price : ours
  }

  /** Chooses another option, or another quantity within its limits. */
  change(option: ServiceOption | undefined, count = this.count): void {
    this.option = option
    this.count = option ? Math.min(mostOf(option), Math.max(option.qmin, count)) : count
  }

  /** The card as it is now; answers what has moved under its buyer. */
  take(fresh: ServiceCard): string {
    const { price, count, option } = this
    const same = fresh.options.find(({ id }) => id === this.option?.id)
    this.card = fresh
    this.change(!same || same.soldout ? firstOn(fresh.options) : same)
    // The next tap buys what has taken its place, so that is named.
    if (!same || same.soldout)
      return this.option ? `این گزینه تمام شد — اگر «${this.option.title}» را می‌خواهی، دوباره بزن` : 'این گزینه تمام شد'
    if (same.title !== option?.title || same.sub !== option.sub) return 'این گزینه عوض شده — اگر موافقی دوباره بزن'
    if (this.count !== count) return `فقط ${faNum(mostOf(same))} عدد مانده`
    return same.usd > 0 && this.price !== price ? NEW_RATE : ''
  }

  /** Takes over the price and stock that the server's refusal names: they are newer than the shelf's. Answers better words for the refusal, if there are any. */
  refused({ price, left, soldout }: Record<string, unknown>): string | undefined {
    const { card, option, count } = this
    if (!option) return undefined
    if (typeof price === 'number' && price > 0) {
      this.named.set(`${option.id}:${count}`, { ours: total(card, option, count), price })
      return option.usd > 0 ? NEW_RATE : undefined
    }
    if (typeof left !== 'number') return undefined
    return this.take({
      ...card,
      options: card.options.map(one => (one === option ? { ...one, left, soldout: !!soldout } : one)),
    })
  }
}
