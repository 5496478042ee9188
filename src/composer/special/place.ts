import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { toast } from '../../core/ui/toast'

const WAIT_MS = 12_000

export function sendLocation(chat: Chat): void {
  const device = navigator.geolocation as Geolocation | undefined
  if (!device) return toast('مرورگر شما از موقعیت مکانی پشتیبانی نمی‌کند')
  toast('در حال دریافت موقعیت…')
  device.getCurrentPosition(
    ({ coords: { latitude, longitude } }) =>
      void app.e2eeSendTyped(chat, 'location', `${latitude.toFixed(6)},${longitude.toFixed(6)}`),
    ({ code, PERMISSION_DENIED }) =>
      toast(
        !isSecureContext
          ? 'موقعیت مکانی فقط روی HTTPS فعال است'
          : code === PERMISSION_DENIED
            ? 'دسترسی به موقعیت داده نشد'
            : 'موقعیتت پیدا نشد — در فضای باز دوباره امتحان کن',
      ),
    { enableHighAccuracy: true, timeout: WAIT_MS },
  )
}
