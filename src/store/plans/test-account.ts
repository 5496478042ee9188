// The free test account that newcomers try the VPN with.
import { app } from '../../core/app'
import { tellFailure } from '../../core/failures'
import { needNet } from '../../core/net/status'
import { S } from '../../core/state'
import { SET_IC } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { afterPurchase } from './after-purchase'
import { claimTest } from '../records'
import { forgetEmptyList } from '../services/new-service'

let claiming = false

/** Claims it from the store, after signing in if need be. */
export async function claimTestAccount(): Promise<void> {
  if (S.guest) return app.requireAuth('test', () => void claimTestAccount())
  if (claiming || needNet('دریافت اکانت تست')) return
  claiming = true
  toast('در حال آماده‌سازی هدیه… 🎁')
  try {
    await forgetEmptyList()
    await claimTest()
    if (S.testInfo) S.testInfo = { ...S.testInfo, can_claim: false }
    void afterPurchase({
      title: 'هدیه‌ات فعال شد!',
      sub: 'اکانتِ تستِ رایگانت آمادهٔ اتصال است',
      icon: SET_IC.gift,
      tone: 'green',
    })
  } catch (failure) {
    tellFailure(failure)
  } finally {
    claiming = false
  }
}
