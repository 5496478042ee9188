// What stands between picking and sending isn't needed on the first screen.
import type { Chat } from '../../chats/types'
import { toast } from '../../core/ui/toast'

type Sheets = typeof import('./sheets')

async function withSheets(open: (sheets: Sheets) => void): Promise<void> {
  let sheets: Sheets
  try { sheets = await import('./sheets') } catch { return toast('باز نشد — اینترنت را بررسی کن و دوباره بزن') }
  open(sheets)
}

/** So that the first tap finds them there. */
export function fetchSheets(): void { import('./sheets').catch(() => { /* the tap tries again, and says so */ }) }

export function attachSheet(chat: Chat, field: HTMLTextAreaElement): void { void withSheets(sheets => sheets.attachSheet(chat, field)) }
export function confirmMedia(file: File): void { void withSheets(sheets => sheets.confirmMedia(file)) }
export function confirmMediaBatch(files: File[]): void { void withSheets(sheets => sheets.confirmMediaBatch(files)) }
