import { announce } from '../core/announce'
import { offer } from '../core/app'
import { $ } from '../core/dom'
import { uncover } from '../core/frame/uncover'
import { late } from '../core/late'

const goods = late(() => import('./room').catch(() => import('./room?spare') as Promise<typeof import('./room')>))

const offered = {
  /** Draws the store's shelf of service cards. */
  renderStoreServices(): void {
    const body = $('#storeBody')
    if (body) goods.into(body, room => room.renderShelf(body))
  },
  myServiceOrdersSheet: goods.task('ordersSheet'),
  openServiceOrder: goods.task('openOrder'),
  /** Shows staff what customers will see. */
  serviceDrawings: goods.load,
}
type Offered = typeof offered
declare module '../core/app' {
  interface App extends Offered {}
}
offer(offered)

announce({
  late: goods.load,
  destinations: {
    openSvcOrder: (id: number | string) => uncover(() => offered.openServiceOrder(Number(id))),
  },
  events: { 'svc:order': async (news: import('./orders/news').OrderNews) => (await goods.load()).hearOrder(news) },
})
