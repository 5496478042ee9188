// Orders on this device: what was delivered is wanted in a shutdown, too.
import { serverNow } from '../../core/clock'
import { api } from '../../core/net/api'
import { snapPut, type Snapshot } from '../../core/net/copies'
import { ck, offChange } from '../../core/net/offline'
import type { ServiceOrder } from '../types'

export const readOrder = async (id: number): Promise<ServiceOrder> =>
  (await api<{ order: ServiceOrder }>(`/shop/service-orders/${id}`)).order

export const ALL_ORDERS = '/shop/service-orders'
export const copyOfOrder = (id: number): string => `${ALL_ORDERS}/${id}`

/** `part`: what this device has kept itself, without ever having read them all. */
export interface OrderList {
  orders: ServiceOrder[]
  part?: boolean
}

/** Also in the list of all orders, where it is looked for and which its buyer may never have opened. */
export function keepOrder(order: ServiceOrder): void {
  void snapPut(copyOfOrder(order.id), order)
  void offChange<Snapshot<OrderList>>('kv', ck(ALL_ORDERS), copy => {
    const { orders, part } = copy?.v ?? { orders: [], part: true }
    const isNew = !orders.some(({ id }) => id === order.id)
    return {
      at: serverNow() * 1000,
      v: { orders: isNew ? [order, ...orders] : orders.map(one => (one.id === order.id ? order : one)), part },
    }
  })
}

/** Brings an order to this device with what was delivered, before its buyer opens it: the app or the link may end first. */
export function bringOrder(id: number): void {
  readOrder(id).then(keepOrder, () => {
    /* its page asks again */
  })
}
