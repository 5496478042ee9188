import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { plainUrl } from '../saving/plain-file'
import type { OnProgress } from '../../composer/upload/upload'

/** The message of a player's box in the open thread. */
export function noteOf(box: HTMLElement): Message | undefined {
  const id = Number(box.dataset.id)
  return S.messages.find(message => message.id === id)
}

export const UNREADABLE = 'این پیام روی این دستگاه باز نمی‌شود'
export const NOT_PLAYED = 'پخش نشد — دوباره امتحان کن'

/** Sealed, and this device has no key for it. */
export function isShut(message: Message | undefined): boolean {
  return !!message?._enc && !message._encFile
}

/** Fetches what a box plays and gives its address in this page. */
export async function noteFile(box: HTMLElement, onProgress: OnProgress): Promise<string> {
  const message = noteOf(box)
  return message?._encFile ? app.e2eeMediaUrl(message, onProgress) : plainUrl(box.dataset.src ?? '', onProgress)
}
