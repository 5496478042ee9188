import { app } from '../../core/app'
import { S } from '../../core/state'
import { SET_IC } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { giftBurst } from '../celebration'
import { connectLinks } from './connect-links'
import { claimTest, readTestAccount, type TestClaim } from '../records'
import { hasEngine } from './switch-state'

/** From a new account to a running tunnel in one go: claims the free test account and connects it. */
export async function connectAsGuest(refresh: () => Promise<void>, repaint: () => void): Promise<void> {
  if (S.guest) return
  const offer = await readTestAccount().catch(() => null)
  if (!offer?.can_claim) return refresh()
  toast('اکانتِ تستت در حال ساخت است… 🎁')
  let claim: TestClaim
  try {
    claim = await claimTest()
    giftBurst('اکانت تست فعال شد!', 'حالا وصلت می‌کنیم…', SET_IC.gift)
    await refresh()
  } catch (failure) {
    toast((failure as Error).message || 'اکانت تست ساخته نشد — از فروشگاه یک سرویس بگیر')
    return refresh()
  }
  if (claim.links && hasEngine()) await connectTest(claim, repaint)
}

async function connectTest(claim: TestClaim, repaint: () => void): Promise<void> {
  const { service_id: serviceId, links = [] } = claim
  const made = { links }
  try {
    // Engine 2 keeps reading the service by itself, so it starts from what that reading gives.
    await app.VPN!.connect(
      async () => app.VPN!.engine2() && serviceId ? connectLinks(serviceId).catch(() => made) : made, 'اکانت تست', undefined, { serviceId })
  } catch (failure) {
    const { cancelled, message } = failure as Error & { cancelled?: boolean }
    if (cancelled) return
    repaint()
    toast(message || 'اکانت ساخته شد، ولی اتصال برقرار نشد — دوباره بزن')
  }
}
