// Whether a file still fits into the month's volume: told before minutes are spent on sending it.
import { leftNow, loadProStatus, proCached, type ProStatus } from './status'

/** What is known may be some files old: close to the end the server is asked. */
const CLOSE = 4

const roomFor = (status: ProStatus | null): number => status?.on && status.media?.on && !status.exempt ? leftNow(status) ?? Infinity : Infinity

/** Why it can't go; nothing when it can. */
export async function volumeRefusal(bytes: number): Promise<string> {
  const known = proCached()
  if (known && bytes * CLOSE <= roomFor(known)) return ''
  const left = roomFor(await loadProStatus())
  if (bytes <= left) return ''
  return left ? 'این فایل از باقی‌ماندهٔ حجمِ این ماهت بزرگ‌تر است' : 'حجمِ این ماهت تمام شده — پیامِ متنی همچنان رایگان است'
}
