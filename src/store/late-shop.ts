// A page or a tap that comes before the shop has loaded waits for it.
import { $ } from '../core/dom'
import { navHere, navSame } from '../core/frame/nav-stack'
import { fill } from '../core/markup'
import { failedState, skeletonRows } from '../core/ui/states'
import { toast } from '../core/ui/toast'

type Shop = typeof import('./shop')
type Page = 'renderShopStore' | 'renderMyConfigs' | 'renderWallet' | 'renderGuide'
type Action = 'renewSheet' | 'topupStart' | 'loadWallet' | 'connectAppsSheet' | 'connectGuideSheet' | 'shareToChatPicker' | 'drawStore'

let shop: Shop | undefined

export async function loadShop(): Promise<Shop> { return shop ??= await import('./shop') }

export const shopPage = (name: Page) => (view: HTMLElement): void => {
  if (shop) return void shop[name](view)
  fill(view, skeletonRows(4))
  loadShop().then(() => { if (view.isConnected) shopPage(name)(view) }, () => {
    fill(view, failedState())
    $('[data-retry]', view)!.onclick = () => shopPage(name)(view)
  })
}

export const shopAction = <Name extends Action>(name: Name) => async (...given: Parameters<Shop[Name]>): Promise<void> => {
  const from = navHere()
  try { await loadShop() } catch { return toast('اتصال به سرور برقرار نشد') /* its files are neither here nor reachable */ }
  if (!navSame(navHere(), from)) return
  await (shop![name] as (...given: Parameters<Shop[Name]>) => unknown)(...given)
}
