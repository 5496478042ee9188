import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { mediaComposer } from './media-composer'
import { sendSheet } from './send-sheet'
import { fileRefusal } from '../upload/upload-limit'

/** A photo or a video that everybody can look at. A drawing goes as a file: its own type is lost once it is sealed. */
export function isMedia({ type }: Blob): boolean {
  return /^(image|video)\//.test(type) && !/gif$|svg/.test(type)
}

/** Shows one file before it goes into the open chat. */
export function confirmMedia(file: File): void {
  const chat = S.activeChat
  const refusal = fileRefusal(file)
  if (refusal) return toast(refusal)
  if (!chat) return
  if (isMedia(file)) mediaComposer(file, chat)
  else sendSheet(file, chat)
}
