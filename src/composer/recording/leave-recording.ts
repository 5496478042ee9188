import { askConfirm } from '../../core/ui/questions'
import { videoRec, voiceRec } from './recorders'

const SHORT_SECONDS = 3

/** Back while something records: a short one goes, a long one is asked about. False when nothing records. */
export function leaveRecording(): boolean {
  const recorder = [videoRec, voiceRec].find(one => one.active)
  if (!recorder) return false
  if (recorder.elapsed() <= SHORT_SECONDS) recorder.cancel()
  else {
    const kind = recorder === videoRec ? 'پیام ویدیویی' : 'پیام صوتی'
    void askConfirm({ title: 'لغو ضبط', body: `${kind} ضبط‌شده حذف می‌شود.`, ok: 'حذف', cancel: 'ادامهٔ ضبط', danger: true })
      .then(yes => { if (yes && recorder.active) recorder.cancel() })
  }
  return true
}
