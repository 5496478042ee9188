// What the round button records, and the line above it that tells how.
import { $ } from '../../core/dom'
import { deviceMemory } from '../../core/device'
import { element, html } from '../../core/markup'

export type RecordingMode = 'voice' | 'video'

export const REC_MODE_KEY = 'recMode2'
export const REC_HOLD_HINT = 'برای ضبطِ صدا نگه دارید، رها کنید تا ارسال شود · یک ضربه: پیامِ ویدیویی'
export const REC_VIDEO_HINT = 'برای ضبطِ پیامِ ویدیویی نگه دارید، رها کنید تا ارسال شود · یک ضربه: صدا'

const SHOWN_MS = 2000
const LEAVING_MS = 250

export function recModeOf(): RecordingMode {
  return deviceMemory.get(REC_MODE_KEY) === 'video' ? 'video' : 'voice'
}

/** A line over the round button, for a moment. */
export function recHint(text: string): void {
  const row = $('#composer')
  if (!row) return
  $('.rec-hint', row)?.remove()
  const hint = element(html`
    <div class="rec-hint" role="status">${text}</div>
  `)
  row.append(hint)
  setTimeout(() => {
    hint.classList.add('leaving')
    setTimeout(() => hint.remove(), LEAVING_MS)
  }, SHOWN_MS)
}
