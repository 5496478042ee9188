import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { attributes, element, html } from '../../core/markup'
import { S } from '../../core/state'

/** Opens the system's file picker. Nothing is called when nothing was picked. */
export function pickFile(accept: string, picked: (files: File[]) => void, multiple: true, capture?: string): void
export function pickFile(accept: string, picked: (file: File) => void, multiple?: false, capture?: string): void
export function pickFile(
  accept: string,
  picked: ((file: File) => void) | ((files: File[]) => void),
  multiple = false,
  capture?: string,
): void {
  // A picker that was closed without a choice has left its field behind.
  $('#filePicker')?.remove()
  const field = element<HTMLInputElement>(html`
    <input
      id="filePicker"
      type="file"
      accept="${accept}"
      ${multiple && attributes` multiple`}${capture && attributes` capture="${capture}"`}
      tabindex="-1"
      aria-hidden="true"
      style="position: fixed; left: -99px; width: 1px; height: 1px; opacity: 0" />
  `)
  field.onchange = () => {
    const files = [...(field.files ?? [])]
    field.remove()
    if (files.length) (picked as (choice: File | File[]) => void)(multiple ? files : files[0]!)
  }
  field.oncancel = () => field.remove()
  document.body.append(field)
  field.click()
}

/** While the system's picker is open, a notice may lead to another chat: what is picked goes where it was asked for. */
export function backIn<Picked>(chat: Chat, take: (picked: Picked) => unknown): (picked: Picked) => Promise<void> {
  return async picked => {
    if (S.activeChat?.id !== chat.id) await app.openChat(chat.id)
    if (S.activeChat?.id === chat.id) take(picked)
  }
}
