// What lies over the screen, and how Back and Escape close it: one layer a press, the uppermost first.
import { app } from '../app'
import { $, $$ } from '../dom'
import { shell } from '../shell'
import { S } from '../state'
import { askConfirm } from '../ui/questions'

/** A layer may have its own way out: answering no, leaving its edit mode, asking before it discards. */
interface Layer extends HTMLElement { _no?(): void; _back?(): void; _close?(): void }

/** Each closes its layer and answers true, or answers false when that isn't there. */
type Closer = () => boolean

const overlay = (selector: string): Closer => () => {
  const layer = $$<Layer>(selector).at(-1)
  if (!layer) return false
  if (layer._no) layer._no()
  else if (layer._back) layer._back()
  else if (layer._close) layer._close()
  else layer.remove()
  return true
}

/** These stand above the app lock and the gates, so that a call can always be answered. */
const CALL: Closer[] = [overlay('#callAddOv'), overlay('#callUI.ended'), overlay('#callUI:not([hidden]) :is(.call-routes, .call-alert)'), callScreen]
const SIGN_IN: Closer[] = [
  overlay('.auth-overlay ~ .sheet-overlay'),
  () => !!$('.auth-overlay') && (app.closeAuthSheet ? (app.closeAuthSheet(), true) : overlay('.auth-overlay')()),
]

const LAYERS: Closer[] = [
  overlay('.ui-confirm'), ...CALL,
  () => !!app._otOpen && press('#otX'),
  overlay('#mcOv'), ...SIGN_IN, overlay('.onboard-overlay'),
  // A photo opened from a sheet lies above it.
  overlay('.sheet-overlay ~ #lightbox'), overlay('.sheet-overlay'), overlay('#ctxOverlay'), overlay('#lightbox'),
  overlay('.spk'), overlay('#storyViewer'),
  () => !!$('#storyCreator') && press($('#storyCreator .sx-edit') ? '#sxeDone' : '#sxClose'),
  recording,
  () => !!$('.profile-screen') && (app.closeProfileOverlay ? (app.closeProfileOverlay(), true) : overlay('.profile-screen')()),
  () => !!$('#chatSearchBar') && !!app.closeChatSearch?.(),
  () => !!S.selectMode && !!app.exitSelect && (app.exitSelect(), true),
  chat,
]

/** What covers the whole screen: whatever is open behind it is out of reach. */
export function screenCovered(): 'lock' | 'gate' | false {
  if ($('#lockScreen')) return 'lock'
  return !!$('.gate-ov, .upd-modal, .boot-fail, #maintScreen') && 'gate'
}

/** True when something was closed. */
export function closeTopLayer(): boolean {
  const cover = screenCovered()
  const layers = cover === 'lock' ? CALL : cover ? [overlay('.ui-confirm'), ...CALL, ...SIGN_IN] : LAYERS
  return layers.some(close => close())
}

function press(button: string): boolean {
  $(button)?.click()
  return true
}

/** Back never hangs up: a call that rings goes on ringing behind the phone's home screen, any other becomes a small bar. */
function callScreen(): boolean {
  if (!$('#callUI:not([hidden])')) return false
  if (app.Call?.status !== 'incoming' || !shell('moveToBack')) app.minimizeCall?.()
  return true
}

const SHORT_SECONDS = 3

function recording(): boolean {
  const recorder = [app.videoRec, app.voiceRec].find(one => one?.active)
  if (!recorder) return false
  if (recorder.elapsed() <= SHORT_SECONDS) recorder.cancel()
  else {
    const kind = recorder === app.videoRec ? 'پیام ویدیویی' : 'پیام صوتی'
    void askConfirm({ title: 'لغو ضبط', body: `${kind} ضبط‌شده حذف می‌شود.`, ok: 'حذف', cancel: 'ادامهٔ ضبط', danger: true })
      .then(yes => { if (yes && recorder.active) recorder.cancel() })
  }
  return true
}

function chat(): boolean {
  if (!S.activeChat) return false
  const field = $('#msgInput')
  if (app._composer?.pickerOpen()) app._composer.closePicker()
  else if (S.editMsg && field && app.clearEdit) app.clearEdit()
  else if (S.replyTo && field && app.clearReply) app.clearReply()
  else app.closeChat?.()
  return true
}
