// Tables for a spreadsheet.
import { app } from '../../core/app'
import { $$ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { apiFetch } from '../../core/net/api'
import { NATIVE } from '../../core/shell'
import { busyButton } from '../../core/ui/busy'
import { copyTextLater } from '../../core/ui/clipboard'
import { toast } from '../../core/ui/toast'
import { admSec } from '../kit'

const ADM_CSV = [
  ['sales', 'فروش'],
  ['topups', 'شارژها'],
  ['users', 'کاربران'],
] as const
type Table = (typeof ADM_CSV)[number][0]

export function exportHtml(): Markup {
  return html`
    ${admSec('خروجی اکسل', 'فایلِ CSV — در اکسل یا Google Sheets باز می‌شود.')}
    <div class="buttons">
      ${ADM_CSV.map(
        ([table, label]) => html`
          <button type="button" class="button" data-csv="${table}">${label}</button>
        `,
      )}
    </div>
  `
}

export function admCsvWire(panel: HTMLElement): void {
  for (const button of $$<HTMLButtonElement>('[data-csv]', panel))
    button.onclick = () => void busyButton(button, '', () => downloadCsv(button.dataset.csv as Table))
}

async function downloadCsv(table: Table): Promise<void> {
  const read = async (): Promise<string> => {
    const answer = await apiFetch(`/api/admin/export/${table}`)
    if (!answer.ok) throw new Error(`Export refused: ${answer.status}`)
    return answer.text()
  }
  try {
    // The shell saves no file that exists in memory only.
    if (NATIVE) return toast((await copyTextLater(read())) ? 'کپی شد ✅' : 'کپی نشد')
    // Reading a text drops the mark by which spreadsheets know its alphabet.
    app.saveBlob(new Blob(['\uFEFF', await read()], { type: 'text/csv' }), `${table}-export.csv`)
    toast('دانلود شد 📄')
  } catch {
    toast('خطا در دریافت خروجی')
  }
}
