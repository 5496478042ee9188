import { app } from '../../core/app'
import { tellFailure, wordsOf } from '../../core/failures'
import { S } from '../../core/state'
import { SET_IC } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { rewardPopup } from '../celebration'
import { connectLinks } from './connect-links'
import { claimTest, readTestAccount, type TestClaim } from '../records'
import { hasEngine, held } from './switch-state'

/** From a new account to a running tunnel in one go: claims the free test account and connects it, or hands over its link where no tunnel can run. */
export async function connectAsGuest(refresh: () => Promise<void>, repaint: () => void): Promise<void> {
  if (S.guest) return
  const offer = await readTestAccount().catch(() => null)
  if (!offer?.can_claim) return refresh()
  toast('اکانتِ تستت در حال ساخت است… 🎁')
  held.fetching = true
  repaint()
  let claim: TestClaim
  try { claim = await claimTest().finally(() => { held.fetching = false }) } catch (failure) {
    tellFailure(failure, 'اکانت تست ساخته نشد — از فروشگاه یک سرویس بگیر')
    return refresh()
  }
  const celebrated = rewardPopup({
    title: 'اکانت تست فعال شد!', sub: hasEngine() ? 'حالا وصلت می‌کنیم…' : 'حالا لینکش را در برنامهٔ VPN باز کن', icon: SET_IC.gift, passive: true, ms: 2200,
  })
  await refresh()
  if (hasEngine()) return connectTest(claim, repaint)
  await celebrated
  const link = claim.sub_url || claim.links?.[0]
  if (link && S.tab === 'home') await app.connectAppsSheet(link, { pick: true })
}

/** An answer that got lost names neither service nor links: the refreshed list has it. */
async function connectTest({ service_id: serviceId = held.activeId, links }: TestClaim, repaint: () => void): Promise<void> {
  try {
    await app.VPN.connect(() => connectLinks(serviceId).catch((failure: unknown) => {
      if (links?.length) return { links }
      throw failure
    }), 'اکانت تست', undefined, { serviceId })
  } catch (failure) {
    const words = wordsOf(failure, 'اکانت ساخته شد، ولی اتصال برقرار نشد — دوباره بزن')
    repaint()
    if (words) toast(app.vpnReason(words))
  }
}
