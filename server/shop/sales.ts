// What was sold: best sellers and the uses of a discount code are counted from it.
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
  book.sales.push({ ...sale, id: book.sales.length + 1, created_at: at })
}
export function allSales(): readonly Sale[] { return book.sales }
