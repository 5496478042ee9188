// Why a microphone or a camera didn't open, in words that help.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { gateSteps, IS_IOS, isStandalone } from '../../core/frame/platform'
import { html, type Markup } from '../../core/markup'
import { NATIVE, shell, shellOffers } from '../../core/shell'
import { S } from '../../core/state'
import { I, SET_IC } from '../../core/ui/icons'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'

export type Device = 'mic' | 'cam'

const SAY = {
  mic: {
    call: 'در حین تماس نمی‌توان پیام صوتی ضبط کرد',
    unable: 'این دستگاه از ضبط صدا پشتیبانی نمی‌کند',
    insecure: 'ضبط صدا فقط روی نسخهٔ امن (HTTPS) کار می‌کند',
    missing: 'میکروفونی پیدا نشد',
    taken: 'میکروفون دستِ برنامهٔ دیگری است (شاید یک تماس) — آن را ببند و دوباره امتحان کن',
    failed: 'ضبط صدا ممکن نشد',
  },
  cam: {
    call: 'در حین تماس نمی‌توان پیام ویدیویی ضبط کرد',
    unable: 'این دستگاه از ضبط ویدیو پشتیبانی نمی‌کند',
    insecure: 'ضبط ویدیو فقط روی نسخهٔ امن (HTTPS) کار می‌کند',
    missing: 'دوربینی پیدا نشد',
    taken: 'دوربین یا میکروفون دستِ برنامهٔ دیگری است (شاید یک تماس) — آن را ببند و دوباره امتحان کن',
    failed: 'ضبط ویدیو ممکن نشد',
  },
}

/** True when nothing can be recorded now; the user has been told why. */
export function recordingRefused(device: Device): boolean {
  const able = !!navigator.mediaDevices?.getUserMedia && 'MediaRecorder' in globalThis
  const why = app.inCall() ? 'call' : able ? null : isSecureContext ? 'unable' : 'insecure'
  if (why) toast(SAY[device][why])
  return !!why
}

export function recMediaError(error: unknown, device: Device): void {
  const name = (error as Partial<Error> | null)?.name ?? ''
  if (!isSecureContext) toast(SAY[device].insecure)
  else if (/^(NotAllowed|Security|PermissionDenied)Error$/.test(name)) mediaPermSheet(device)
  else if (/^(NotFound|DevicesNotFound|Overconstrained)Error$/.test(name)) toast(SAY[device].missing)
  else if (/^(NotReadable|TrackStart|Abort)Error$/.test(name)) toast(SAY[device].taken)
  else toast(SAY[device].failed)
}

/** The way to a permission that was refused; `forCall` when a call needed it. */
export function mediaPermSheet(device: Device, forCall = false): void {
  const camera = device === 'cam'
  const name = S.appName || 'Vesk'
  const what = camera ? 'دوربین و میکروفون' : 'میکروفون'
  const purpose = forCall ? (camera ? 'تماس تصویری' : 'تماس') : camera ? 'ضبطِ پیام ویدیویی' : 'ضبطِ پیام صوتی'
  const settings = shellOffers('openAppSettings')
  sheet(
    html`
      <div class="permission">
        <span class="empty-art">${camera ? SET_IC.cam : I.mic}</span>
        <h2>دسترسی به ${what} بسته است</h2>
        <p>برای ${purpose}، ${name} باید به ${what} دسترسی داشته باشد.</p>
      </div>
      ${gateSteps(wayToPermission(camera, name, settings).map(step => ['', step] as const))}
      ${
        settings
          ? html`
              <button class="button main wide" data-settings>باز کردنِ تنظیمات</button>
              <button class="button bare wide" data-close>بعداً</button>
            `
          : html`
              <button class="button main wide" data-close>متوجه شدم</button>
            `
      }
    `,
    panel => {
      $('[data-close]', panel)!.onclick = closeSheet
      const open = $('[data-settings]', panel)
      if (open)
        open.onclick = () => {
          closeSheet()
          shell('openAppSettings')
        }
    },
  )
}

function wayToPermission(camera: boolean, name: string, opensItself: boolean): Markup[] {
  const again = html`
    به اپ برگرد و دوباره امتحان کن.
  `
  if (NATIVE) {
    return [
      opensItself
        ? html`
            دکمهٔ پایین را بزن تا صفحهٔ ${name} در تنظیماتِ گوشی باز شود.
          `
        : html`
            تنظیماتِ گوشی ←
            <b>برنامه‌ها</b>
            ←
            <b>${name}</b>
            را باز کن.
          `,
      html`
        <b>مجوزها</b>
        ←
        <b>${camera ? 'دوربین' : 'میکروفون'}</b>
        را روی
        <b>«مجاز»</b>
        بگذار${camera && ' (میکروفون را هم)'}.
      `,
      again,
    ]
  }
  if (IS_IOS) {
    return [
      html`
        <b>تنظیماتِ آیفون</b>
        ←
        <b class="ltr">Safari</b>
        ←
        <b class="ltr">${camera ? 'Camera' : 'Microphone'}</b>
        را باز کن.
      `,
      html`
        <b>Allow</b>
        را انتخاب کن.
      `,
      again,
    ]
  }
  const toSite = html`
    ${location.host} را در مرورگر باز کن.
  `
  return [
    // The installed web app has no address bar.
    ...(isStandalone() ? [toSite] : []),
    html`
      روی نشانِ 🔒 کنارِ نوارِ نشانی بزن.
    `,
    html`
      <b>${camera ? 'Camera و Microphone' : 'Microphone'}</b>
      را روی
      <b>Allow</b>
      بگذار.
    `,
    html`
      صفحه را دوباره باز کن و امتحان کن.
    `,
  ]
}
