// What follows a purchase.
import { app } from '../../core/app'
import { deviceMemory } from '../../core/device'
import { flowOn } from '../../core/frame/startup-cards'
import { rewardPopup, type Celebration } from '../celebration'
import { homeCoach } from '../home/coach'
import { leadTo } from '../lead-to'
import { freshenServices } from '../services/my-configs'

const CODE_PAUSE_MS = 1500

/** Whoever isn't led there has the new service on this device all the same. */
export function leadHome(): boolean {
  const isFree = leadTo('home')
  if (!isFree) freshenServices()
  return isFree
}

/** Takes a buyer home, where the fresh home finds the new service: the card, then the way to the switch, then once the recovery code. */
export async function afterPurchase(card: Celebration): Promise<void> {
  if (!leadHome()) return rewardPopup({ ...card, passive: true })
  const askForCode = flowOn('rc_buy') && !deviceMemory.get('rc_after_buy') && deviceMemory.set('rc_after_buy', '1')
  await rewardPopup(card)
  homeCoach(() => {
    if (askForCode) setTimeout(() => void app.maybeAskRecoveryCode(), CODE_PAUSE_MS)
  })
}
