import { $ } from '../../core/dom'
import { attributes, element, html } from '../../core/markup'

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
