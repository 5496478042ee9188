// An icon as staff choose it: a sign that is typed, or a picture.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { fill, html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { SET_IC } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { UPLOAD_MS } from './save'

const shown = (value: string): Markup =>
  value
    ? app.storeIcon(value)
    : html`
        —
      `

/** The field with this id holds the value; its tool reads it when it saves. */
export function iconField(id: string, value?: string | null): Markup {
  return html`
    <div class="adm-icon" data-icon-of="${id}">
      <span class="adm-ico-p" aria-hidden="true">${shown(value ?? '')}</span>
      <span class="field-box">
        <input
          id="${id}"
          type="text"
          maxlength="200"
          value="${value}"
          placeholder="یک ایموجی، مثلاً 🚀"
          aria-label="آیکون"
          autocomplete="off" />
      </span>
      <button type="button" class="button">${SET_IC.image}عکس</button>
      <input type="file" accept="image/*" hidden />
    </div>
  `
}

/** Uploads a picture under a spinner in its preview; answers nothing when that failed. */
export async function sendIcon(preview: HTMLElement, picture: File): Promise<string | undefined> {
  fill(
    preview,
    html`
      <span class="spinner" role="status" aria-label="در حال آپلود"></span>
    `,
  )
  const form = new FormData()
  form.append('file', picture, picture.name || 'icon.png')
  try {
    return (await api<{ url: string }>('/admin/upload', { method: 'POST', body: form, timeout: UPLOAD_MS })).url
  } catch (failure) {
    // Nothing uses it yet, so that it may have arrived means nothing.
    const why = wordsOf(failure)
    if (why) toast(`آپلود نشد: ${why}`)
    return undefined
  }
}

export function wireIconField(id: string): void {
  const box = $(`[data-icon-of="${CSS.escape(id)}"]`)
  if (!box) return
  const [field, file, preview] = [
    $<HTMLInputElement>(`#${CSS.escape(id)}`, box)!,
    $<HTMLInputElement>('[type="file"]', box)!,
    $('.adm-ico-p', box)!,
  ]
  const draw = (): void => fill(preview, shown(field.value.trim()))
  field.addEventListener('input', draw)
  $('button', box)!.onclick = () => file.click()
  file.onchange = async () => {
    const [picture] = file.files ?? []
    if (!picture) return
    field.value = (await sendIcon(preview, picture)) ?? field.value
    file.value = ''
    // Live previews hear of it.
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
}
