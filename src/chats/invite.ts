import { outside } from '../core/i18n/lang'
import { PUBLIC_ORIGIN } from '../core/net/origins'
import { S } from '../core/state'
import { copyToast } from '../core/ui/copy-toast'

const PHONE = /android|iphone|ipad|ipod/i
const APPLE = /iphone|ipad|ipod/i

/** Sends the user's own invitation: by a text message to a number, or whichever way they choose. */
export async function inviteContactBySms(phone = ''): Promise<void> {
  const text = outside.words(`سلام! بیا توی ${S.appName || 'Vesk'} عضو شو: ${PUBLIC_ORIGIN()}/#ref=${S.me?.username}`)
  const onPhone = PHONE.test(navigator.userAgent)
  if ((!phone || !onPhone) && typeof navigator.share === 'function') {
    try {
      return await navigator.share({ text })
    } catch (failure) {
      if ((failure as Error).name === 'AbortError') return
    }
  }
  if (onPhone)
    location.href = `sms:${phone}${APPLE.test(navigator.userAgent) ? '&' : '?'}body=${encodeURIComponent(text)}`
  else await copyToast(text, 'متن دعوت کپی شد — برایش بفرست')
}
