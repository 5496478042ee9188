import { cachedGet } from '../../core/net/copies'
import { S } from '../../core/state'

/** How to pay has changed: this device must not go on with what it remembers of it. */
export function renewPayInfo(): void {
  S.payInfo = undefined
  cachedGet('/pay/info').catch(() => {
    /* the next top-up asks again */
  })
}
