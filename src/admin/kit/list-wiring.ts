// What a tap in the lists of the console does; wired once a page.
import { $, $$ } from '../../core/dom'
import { faNum } from '../../core/format'
import { element, fill, html } from '../../core/markup'
import { once } from '../../core/once'
import { toast } from '../../core/ui/toast'
import { admChipsDEdit } from './chips'
import { sendIcon } from './icon-field'
import { ADM_LISTS, admListRow, admListVal, admOrderSync, MOST_ROWS, picture } from './list-editor'
import { admUndoToast } from './pieces'
import { toggleEye } from './wiring'

/** By the place that bounds it, the field that was edited last: tokens go there. */
const lastField = new WeakMap<Element, HTMLInputElement | HTMLTextAreaElement>()
const WORDS = 'textarea, input[type="text"]'

function move(button: HTMLElement, down: boolean): void {
  const row = button.closest('[data-li]')
  const host = row?.parentElement
  if (!row || !host) return
  let other = down ? row.nextElementSibling : row.previousElementSibling
  while (other && !other.matches('[data-li]')) other = down ? other.nextElementSibling : other.previousElementSibling
  if (!other) return
  if (down) row.before(other)
  else other.before(row)
  admOrderSync(host)
  host.dispatchEvent(new CustomEvent('adm-order', { bubbles: true }))
  button.focus()
}

function remove(button: HTMLElement): void {
  const row = button.closest('[data-li]')
  const host = row?.parentElement
  const next = row?.nextElementSibling
  if (!row || !host) return
  row.remove()
  admOrderSync(host)
  admUndoToast('ردیف حذف شد', () => {
    host.insertBefore(row, next?.parentElement === host ? next : null)
    admOrderSync(host)
  })
}

function add(button: HTMLElement): void {
  const list = button.closest<HTMLElement>('.adm-list')!
  const spec = ADM_LISTS[list.id] ?? {}
  const host = $('.adm-list-l', list)!
  const count = $$('[data-li]', host).length
  const max = Number(list.dataset.max) || MOST_ROWS
  if (count >= max) return toast(`حداکثر ${faNum(max)} ردیف`)
  const row = element(admListRow(spec, spec.blank?.(admListVal(list.id)) ?? {}, count, count + 1))
  host.append(row)
  admOrderSync(host)
  row.scrollIntoView({ block: 'nearest' })
  $('input:not([type="file"]), textarea', row)?.focus()
}

function setPicture(box: HTMLElement, address: string): void {
  box.dataset.v = address
  fill(
    $('.adm-ico-p', box)!,
    html`
      ${picture(address)}
    `,
  )
  $('[data-ls-ix]', box)!.hidden = !address
}

export async function admIconUpload(box: HTMLElement, file: File): Promise<void> {
  setPicture(box, (await sendIcon($('.adm-ico-p', box)!, file)) ?? box.dataset.v ?? '')
}

function insert(button: HTMLElement): void {
  const scope = button.closest('[data-ins-scope]') ?? button.closest('.adm-sheet')!
  const last = lastField.get(scope)
  const field =
    last && scope.contains(last)
      ? last
      : ($<HTMLTextAreaElement>('textarea', scope) ?? $<HTMLInputElement>('input[type="text"]', scope))
  if (!field) return
  const token = button.dataset.ins!
  const from = field.selectionStart ?? field.value.length
  field.setRangeText(token, from, field.selectionEnd ?? from, 'end')
  field.focus()
  field.setSelectionRange(from + token.length, from + token.length)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

const TAPS: [mark: string, act: (control: HTMLElement) => void][] = [
  ['data-ls-up', control => move(control, false)],
  ['data-ls-dn', control => move(control, true)],
  ['data-ls-del', remove],
  ['data-ls-add', add],
  ['data-ls-iup', control => $('[data-ls-file]', control.closest('.adm-ico')!)!.click()],
  ['data-ls-ix', control => setPicture(control.closest<HTMLElement>('.adm-ico')!, '')],
  ['data-adm-eye', toggleEye],
  ['data-cd-x', control => admChipsDEdit(control.closest('.adm-chips'), 'delete', Number(control.dataset.cdX))],
  ['data-cd-add', control => admChipsDEdit(control.closest('.adm-chips'), 'add')],
  ['data-ins', insert],
]

export function admListEvents(): void {
  once('console lists', () => {
    document.addEventListener('click', ({ target }) => {
      if (!(target instanceof Element) || !target.closest('.adm-sheet')) return
      for (const [mark, act] of TAPS) {
        const control = target.closest<HTMLElement>(`[${mark}]`)
        if (control) return act(control)
      }
    })
    document.addEventListener('change', ({ target }) => {
      if (!(target instanceof HTMLInputElement) || !('lsFile' in target.dataset)) return
      const [file] = target.files ?? []
      if (file)
        void admIconUpload(target.closest<HTMLElement>('.adm-ico')!, file).finally(() => {
          target.value = ''
        })
    })
    document.addEventListener('focusin', ({ target }) => {
      const scope = target instanceof Element && target.matches(WORDS) && target.closest('[data-ins-scope]')
      if (scope) lastField.set(scope, target as HTMLTextAreaElement)
    })
    document.addEventListener('keydown', event => {
      const row = event.key === 'Enter' && event.target instanceof Element && event.target.closest('.adm-cd-add')
      if (!row) return
      event.preventDefault()
      admChipsDEdit(row.closest('.adm-chips'), 'add')
    })
  })
}
