// Why a message that the server doesn't have yet is still here. Texts and files ask before they leave, and the screen says the same.
import { faNum } from './format'

/** A text or a file in its chat's line. */
export interface InLine {
  chatId: number
  /** When it was sent. */
  at: number
}

export interface FileInLine extends InLine {
  /** Until then texts written after it let it go first. */
  firstUntil: number
  /** Refused, or it gets no further: nothing waits for it any longer. */
  stuck: boolean
  /** Its bytes are on their way; then they are at the server, and only the message itself is left. */
  goesUp: boolean
  isUp: boolean
}

export interface Wait {
  for: 'file' | 'text' | 'link' | 'keys' | 'slowmode' | 'rate'
  /** It is over then at the latest. This and all other times but `at` are the page's own: phones' clocks leap. */
  until: number
}

/** All that may hold a message back. */
export interface Line {
  now: number
  linked: boolean
  files: readonly FileInLine[]
  texts: readonly InLine[]
  /** What the last tries have met, by chat; what holds for all of them stands under `EVERY_CHAT`. */
  met: { get(chatId: number): Wait | undefined }
}

export const EVERY_CHAT = 0

/** So many files of one chat go up side by side. Were it all of them, a thin line would break before any is whole, and leave nothing to the page's own requests. */
const AT_ONCE = 2

const isBefore = (one: InLine, other: InLine): boolean => one.chatId === other.chatId && one.at < other.at

/** What a text, or a file's next step, waits for; null when it may go. */
export function waitsFor(one: InLine | FileInLine, { now, linked, files, texts, met }: Line): Wait | null {
  const isFile = 'isUp' in one
  const before = files.filter(file => isBefore(file, one))
  if (isFile && !one.isUp) {
    const goUp = before.filter(file => file.goesUp && (one.stuck || !file.stuck))
    // Texts wait for a recording until it is up, so it goes at once.
    return goUp.length >= AT_ONCE && one.firstUntil < Infinity ? { for: 'file', until: Infinity } : null
  }
  const first = before.filter(file => !file.stuck)
  // A file's message leaves after those of all earlier ones, however long they take. Texts let it go first for a while, and once its turn has come.
  const until = Math.max(
    0,
    ...first.map(file =>
      isFile || (file.isUp && !first.some(other => isBefore(other, file))) ? Infinity : file.firstUntil,
    ),
  )
  if (until > now) return { for: 'file', until }
  if (isFile && texts.some(text => isBefore(text, one))) return { for: 'text', until: Infinity }
  if (!linked) return { for: 'link', until: Infinity }
  const last = [met.get(one.chatId), met.get(EVERY_CHAT)].find(wait => wait && wait.until > now)
  // A file was sealed before it went up.
  return last && !(isFile && last.for === 'keys') ? last : null
}

/** The same for people. */
export function wordsOfWait({ for: what, until }: Wait, now = performance.now()): string {
  const seconds = faNum(Math.ceil((until - now) / 1000))
  return {
    file: 'بعد از فایلِ قبلی فرستاده می‌شود',
    text: 'بعد از پیام‌های قبلی فرستاده می‌شود',
    link: 'منتظرِ اینترنت — خودش فرستاده می‌شود',
    keys: 'منتظرِ کلیدهای رمزنگاری — خودش فرستاده می‌شود',
    slowmode: `حالت آهسته — ${seconds} ثانیهٔ دیگر خودکار فرستاده می‌شود`,
    rate: `پیام‌ها زیاد شد — ${seconds} ثانیهٔ دیگر خودکار فرستاده می‌شود`,
  }[what]
}
