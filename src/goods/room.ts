// The service cards behind the store's shelf. They load after the first screen.
import '../core/ui/sheet-parts.css'
import './goods.css'

export { hearOrder } from './orders/news'
export { openOrder } from './orders/order-page'
export { ordersSheet } from './orders/order-list'
export { cardTile, renderShelf } from './cards/shelf'
// For who makes cards and delivers orders.
export { icOf } from './cards/card-parts'
export { drawCardSheet } from './cards/preview'
export { goods } from './orders/order-parts'
