import { serverNow } from '../../core/clock'
import { faNum, fmtDate } from '../../core/format'

const MINUTE = 60
const HOUR = 3600
const DAY = 86_400
const WEEK = 7 * DAY

/** A story's age; `at` in Unix seconds. */
export function storyAgo(at: number): string {
  const age = Math.max(0, Math.floor(serverNow()) - at)
  if (age < MINUTE) return 'همین الان'
  if (age < HOUR) return `${faNum(Math.floor(age / MINUTE))} دقیقه پیش`
  if (age < DAY) return `${faNum(Math.floor(age / HOUR))} ساعت پیش`
  if (age < WEEK) return `${faNum(Math.floor(age / DAY))} روز پیش`
  return age < 30 * DAY ? `${faNum(Math.floor(age / WEEK))} هفته پیش` : fmtDate(at)
}
