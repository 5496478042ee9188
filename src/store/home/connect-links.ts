// The links with which a service is connected, from the server or, when it is out of reach, from this device.
import { app } from '../../core/app'
import { Explained, wordsOf } from '../../core/failures'
import { readService, savedLinks, type ServiceLinks } from '../records'

const NONE = 'کانفیگی برای این سرویس پیدا نشد'

/** With `noServer` the tunnel engine may go on with the list it keeps itself. */
export class NoLinks extends Explained {
  constructor(reason: string | undefined, readonly noServer: boolean) { super(reason ? `${NONE} — ${reason}` : NONE) }
}

export async function connectLinks(id: number): Promise<ServiceLinks> {
  let live: ServiceLinks | null = null
  let reason: string | undefined
  let noServer = false
  try {
    ({ live, error: reason } = await readService(id))
  } catch (failure) {
    reason = wordsOf(failure, '')
    noServer = !!app.vpnNoServerAnswer(failure)
  }
  if (live?.links?.length) return live
  const saved = await savedLinks(id)
  if (saved) return saved
  // An empty list is the server's word on it, and the VPN client has its own for that.
  if (live?.links) return live
  throw new NoLinks(reason, noServer)
}
