// What follows a purchase.
import { app } from '../../core/app'
import { deviceMemory } from '../../core/device'
import { $ } from '../../core/dom'
import { switchTab } from '../../core/frame/dock'
import { flowOn } from '../../core/frame/startup-cards'
import { S } from '../../core/state'
import { rewardPopup, type Celebration } from '../celebration'
import { homeCoach } from '../home/coach'

const CODE_PAUSE_MS = 1500

/** Takes a buyer home, where the fresh home finds the new service: the card, then the way to the switch, then once the recovery code. */
export async function afterPurchase(card: Celebration): Promise<void> {
  // The purchase took long, and the buyer is writing to somebody or fills in something else by now.
  if (S.area === 'chat' || $('.sheet-overlay')) return rewardPopup({ ...card, passive: true })
  const askForCode = flowOn('rc_buy') && !deviceMemory.get('rc_after_buy') && deviceMemory.set('rc_after_buy', '1')
  switchTab('home')
  await rewardPopup(card)
  homeCoach(() => {
    if (askForCode) setTimeout(() => void app.maybeAskRecoveryCode(), CODE_PAUSE_MS)
  })
}
