import { saveSheet } from '../sheets'
import { join } from '../../steps'
import { $ } from '../../../core/dom'
import { html, type Markup } from '../../../core/markup'
import { api } from '../../../core/net/api'

export function nameField(placeholder: string, value = ''): Markup {
  return html`
    <div class="field">
      <span class="field-box">
        <input
          maxlength="24"
          dir="auto"
          autocomplete="off"
          placeholder="${placeholder}"
          aria-label="${placeholder}"
          value="${value}" />
      </span>
    </div>
  `
}

function renameHighlight(id: number, title: string, onDone?: (title: string) => void): void {
  const { form } = saveSheet({
    title: 'نامِ هایلایت',
    body: nameField('نامِ هایلایت', title),
    button: 'ذخیره',
    save: async () => {
      const name = field.value.trim()
      await api(`/highlights/${id}`, { method: 'PATCH', body: { title: name } })
      onDone?.(name)
      return 'ذخیره شد ✅'
    },
  })
  const field = $<HTMLInputElement>('input', form)!
  setTimeout(() => field.focus(), 120)
}

join({ renameHighlight })
