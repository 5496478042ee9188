import { askConfirm } from '../../core/ui/questions'
import { videoRec, voiceRec } from './recorders'

const SHORT_SECONDS = 3

/** Back while something records: a short one goes, a long one is asked about. False when nothing records. */
export function leaveRecording(): boolean {
  const recorder = [videoRec, voiceRec].find(({ active }) => active)
  // A voice that has ended, or pauses, waits below its chat, and the chat can be left. A picture covers it.
  if (!recorder || (recorder === voiceRec && recorder.kept)) return false
  if (recorder.kept) recorder.leave(true)
  else if (recorder.elapsed() <= SHORT_SECONDS) recorder.cancel()
  else {
    // The finger that still holds it will answer: lifted, it must not send.
    recorder.release(true)
    const kind = recorder === videoRec ? 'پیام ویدیویی' : 'پیام صوتی'
    void askConfirm({
      title: 'لغو ضبط',
      body: `${kind} ضبط‌شده حذف می‌شود.`,
      ok: 'حذف',
      cancel: 'ادامهٔ ضبط',
      danger: true,
    }).then(yes => {
      if (yes && recorder.active) recorder.cancel()
    })
  }
  return true
}
