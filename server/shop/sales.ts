// What was sold: best sellers and the uses of a discount code are counted from it.
import { onWipe } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { table } from '../ground/state'

export interface Sale {
  id: number
  user_id: number
  service_id: number
  how: 'new' | 'renew' | 'add' | 'switch' | 'auto'
  title: string
  /** None for a size of one's own. */
  plan_id?: number
  /** The discount code's number. */
  discount_id?: number
  price: number
  created_at: number
}

const book = table('sales', () => ({ sales: [] as Sale[] }))

export function recordSale(sale: Omit<Sale, 'id' | 'created_at'>, at = seconds()): void {
  book.sales.push({ ...sale, id: (book.sales.at(-1)?.id ?? 0) + 1, created_at: at })
}
onWipe.push(({ id }) => {
  book.sales = book.sales.filter(sale => sale.user_id !== id)
})

export function allSales(): readonly Sale[] {
  return book.sales
}
