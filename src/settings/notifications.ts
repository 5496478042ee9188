// The switch for this device's notifications.
import { deviceMemory } from '../core/device'
import { notifBlockedSheet } from '../core/frame/notif-gate'
import { initNativePush, pushOff, pushTurnOff, setupPush, syncInhousePush, turningOff } from '../core/frame/push'
import { PHONE_BRIDGE, plugin } from '../core/shell'
import { S } from '../core/state'
import { toast } from '../core/ui/toast'

const onPhone = (): boolean => PHONE_BRIDGE || !!plugin('Push')

export function notificationsOn(): boolean {
  if (pushOff()) return false
  return onPhone() ? !!S._nativePushOn : 'Notification' in globalThis && Notification.permission === 'granted'
}

export async function toggleNotifications(redraw: () => void): Promise<void> {
  if (notificationsOn()) {
    // From now on nothing is shown. Neither a push service that is out of reach nor a silent server holds up the switch.
    void pushTurnOff()
    toast('اعلان‌ها روی این دستگاه خاموش شد 🔕')
    return redraw()
  }
  deviceMemory.del('push_off')
  syncInhousePush()
  if (onPhone()) await turnOnPhone()
  else if (!('Notification' in globalThis)) toast('این مرورگر اعلان ندارد — برنامه را نصب کن')
  else if (Notification.permission === 'denied') return notifBlockedSheet()
  else await turnOnBrowser()
  redraw()
}

async function turnOnPhone(): Promise<void> {
  if (!plugin('Push')) toast('این نسخهٔ برنامه اعلان ندارد — برنامه را به‌روز کن')
  else if (await initNativePush(true)) {
    toast('اعلان‌ها روشن شد 🔔')
    // What takes the phone off the server may still be on its way, and would have the last word.
    void turningOff.then(() => initNativePush())
  } else notifBlockedSheet()
}

async function turnOnBrowser(): Promise<void> {
  if (Notification.permission !== 'granted' && (await Notification.requestPermission()) !== 'granted')
    return toast('اجازهٔ اعلان داده نشد')
  void turningOff.then(setupPush)
  toast('اعلان‌ها روشن شد 🔔')
}
