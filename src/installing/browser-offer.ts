// Some browsers offer to install the page. The offer is kept until the card about installing uses it; it serves once.
import { isStandalone } from '../core/frame/platform'
import { runNotifGate } from '../core/frame/notif-gate'
import { toast } from '../core/ui/toast'

interface BrowserOffer extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<unknown>
}
let offer: BrowserOffer | undefined

/** The browser's own banner closes first. */
const NOTICES_AFTER_MS = 1600

export function keepBrowserOffer(): void {
  addEventListener('beforeinstallprompt', event => {
    event.preventDefault()
    offer = event as BrowserOffer
  })
  addEventListener('appinstalled', () => {
    offer = undefined
    toast('اپ نصب شد ✅')
    setTimeout(() => void runNotifGate(), NOTICES_AFTER_MS)
  })
}

export function canInstall(): boolean {
  return !!offer
}

export async function promptInstall(): Promise<void> {
  if (!offer)
    return toast(isStandalone() ? 'اپ از قبل نصب شده است' : 'برای نصب، از منوی مرورگر «افزودن به صفحه اصلی» را بزنید')
  const asked = offer
  offer = undefined
  try {
    await asked.prompt()
    await asked.userChoice
  } catch {
    /* closed without an answer */
  }
}
