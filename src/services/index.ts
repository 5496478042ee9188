import { announce } from '../core/announce'
import { offer } from '../core/app'
import { $ } from '../core/dom'
import { late } from '../core/late'

const services = late(() => import('./room').catch(() => import('./room?spare') as Promise<typeof import('./room')>))

const offered = {
  /** Draws the store's shelf of service cards. */
  renderStoreServices(): void {
    const body = $('#storeBody')
    if (body) services.into(body, room => room.renderShelf(body))
  },
  myServiceOrdersSheet: services.task('ordersSheet'),
  openServiceOrder: services.task('openOrder'),
  /** Shows staff what customers will see. */
  serviceDrawings: services.load,
}
type Offered = typeof offered
declare module '../core/app' {
  interface App extends Offered {}
}
offer(offered)

announce({
  late: services.load,
  destinations: { openSvcOrder: (id: number | string) => offered.openServiceOrder(Number(id)) },
  events: { 'svc:order': async (news: import('./orders/news').OrderNews) => (await services.load()).hearOrder(news) },
})
