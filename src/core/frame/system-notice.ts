// A notice of the system, for a page that nobody looks at.
import { pushOff } from './push'

/** A newer notice with the same tag takes the older one's place. */
export function systemNotice(title: string, body: string, tag: string, open?: () => unknown): Notification | null {
  if (pushOff() || !('Notification' in globalThis) || Notification.permission !== 'granted' || document.hasFocus())
    return null
  try {
    const notice = new Notification(title, { body, tag, icon: '/icons/icon-192.png' })
    notice.onclick = () => {
      focus()
      open?.()
      notice.close()
    }
    return notice
  } catch {
    return null /* phones have only the background worker's notices */
  }
}
