// Why an answer found no microphone, and how to let the app have it. The call goes on ringing.
import { $ } from '../../core/dom'
import { IS_IOS } from '../../core/frame/platform'
import { element, html, type Markup } from '../../core/markup'
import { NATIVE, shellOffers } from '../../core/shell'
import { toast } from '../../core/ui/toast'
import { bridge, Call, join, steps } from '../call'

const REFUSED = ['NotAllowedError', 'SecurityError', 'PermissionDeniedError']

function way(refused: boolean, settings: boolean): string | Markup {
  if (!refused) return 'دوباره «پاسخ» را بزن.'
  if (settings) return `در تنظیمات، «مجوزها» ← «${Call.video ? 'دوربین' : 'میکروفون'}» را «مجاز» کن و برگرد.`
  if (IS_IOS)
    return html`
      تنظیماتِ آیفون ←
      <bdi>Safari</bdi>
      ←
      <bdi>${Call.video ? 'Camera' : 'Microphone'}</bdi>
      را «${''}
      <bdi>Allow</bdi>
      ${''}» کن و دوباره «پاسخ» را بزن.
    `
  return 'از تنظیماتِ مرورگر یا گوشی اجازه بده و دوباره «پاسخ» را بزن.'
}

function callMediaAlert(reason: unknown): void {
  const screen = $('#callUI')
  if (!screen) return toast(steps.mediaError(reason))
  const refused = isSecureContext && REFUSED.includes((reason as Partial<Error> | null)?.name ?? '')
  const settings = refused && NATIVE && shellOffers('openAppSettings')
  const alert = element(html`
    <div class="call-alert" role="alert">
      <b>
        ${refused ? `برای پاسخ دادن، اجازهٔ ${Call.video ? 'دوربین و میکروفون' : 'میکروفون'} لازم است` : steps.mediaError(reason)}
      </b>
      <p>${way(refused, settings)}</p>
      ${
        settings &&
        html`
          <button class="button soft">باز کردنِ تنظیمات</button>
        `
      }
    </div>
  `)
  const button = $('button', alert)
  if (button)
    button.onclick = () => {
      bridge('openAppSettings')
    }
  $('.call-alert', screen)?.remove()
  ;($('.call-who', screen) ?? screen).append(alert)
}

join({ callMediaAlert })
