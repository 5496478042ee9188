// One listener of each kind drives all controls of a tool.
import { $ } from '../../core/dom'
import { copyText } from '../../core/ui/clipboard'
import { toast } from '../../core/ui/toast'
import { admChipsEdit } from './chips'
import { admOpenUser } from './people'
import { admLeave } from './stack'
import type { KitOverlay } from './state'
import { fillQuick } from './quick-words'
import { admBare, admFmt } from './typing'
import { admPickSet, admSegSet, admSwOn, admSwSet, admToneSet, admUnlSync } from './values'

const changed = (control: HTMLElement, detail: { on: boolean } | { v: string }): void => {
  control.dispatchEvent(new CustomEvent('adm-change', { bubbles: true, detail }))
}

export async function copyAndSay(text: string): Promise<void> {
  toast((await copyText(text)) ? 'کپی شد ✅' : 'کپی نشد')
}

/** What a tap on one of these does; the first that holds the tapped element decides. */
const TAPS: [selector: string, act: (control: HTMLElement, overlay: KitOverlay) => void][] = [
  ['[data-adm-back]', (_, overlay) => void admLeave(overlay, 'back')],
  ['[data-adm-x]', (_, overlay) => void admLeave(overlay, 'close')],
  [
    '.adm-sw',
    control => {
      if (control.matches(':disabled, [aria-disabled="true"]')) return
      const on = !admSwOn(control)
      admSwSet(control, on)
      changed(control, { on })
    },
  ],
  [
    '.adm-seg [data-k]',
    control => {
      const bar = control.closest<HTMLElement>('.adm-seg')!
      const key = control.dataset.k!
      if (key === bar.dataset.v) return
      admSegSet(bar, key)
      changed(bar, { v: key })
    },
  ],
  [
    '.adm-pick [data-k]',
    control => {
      const group = control.closest<HTMLElement>('.adm-pick')!
      const key = control.dataset.k!
      const value = 'free' in group.dataset && key === group.dataset.v ? '' : key
      admPickSet(group, value)
      changed(group, { v: value })
    },
  ],
  [
    '.adm-tones [data-k]',
    control => {
      const group = control.closest<HTMLElement>('.adm-tones')!
      const v = control.dataset.k!
      admToneSet(group, v)
      changed(group, { v })
    },
  ],
  ['[data-quick]', fillQuick],
  ['[data-adm-copy]', control => void copyAndSay(control.dataset.admCopy!)],
  ['[data-adm-user]', control => void admOpenUser(Number(control.dataset.admUser) || 0, control.dataset.admUname)],
  ['[data-chip-x]', control => admChipsEdit(control.closest('.adm-chips'), 'delete', Number(control.dataset.chipX))],
  ['[data-chip-add]', control => admChipsEdit(control.closest('.adm-chips'), 'add')],
]

export function admWire(panel: HTMLElement, overlay: KitOverlay): void {
  if (panel.dataset.wired) return
  panel.dataset.wired = '1'
  panel.addEventListener('click', ({ target }) => {
    for (const [selector, act] of TAPS) {
      const control = (target as Element).closest<HTMLElement>(selector)
      if (control && panel.contains(control)) return act(control, overlay)
    }
  })
  panel.addEventListener('input', ({ target }) => {
    const field = target as HTMLInputElement
    if (field.matches('[data-money], [data-num], [data-card]')) admFmt(field)
    else if (field.dir === 'ltr') admBare(field)
  })
  panel.addEventListener('keydown', event => {
    const row = event.key === 'Enter' && (event.target as Element).closest('.adm-chips-add')
    if (!row) return
    event.preventDefault()
    admChipsEdit(row.closest('.adm-chips'), 'add')
  })
  panel.addEventListener('adm-change', event => {
    const control = (event.target as HTMLElement).closest<HTMLElement>('[data-unl-for]')
    if (control) admUnlSync(control.dataset.unlFor!, !!(event as CustomEvent<{ on?: boolean }>).detail.on, panel)
  })
}

/** A code in a field: the field of a password shows what it holds. */
export function toggleEye(eye: HTMLElement): void {
  const field = $<HTMLInputElement>(`#${CSS.escape(eye.dataset.admEye ?? '')}`)
  if (!field) return
  const show = field.type === 'password'
  field.type = show ? 'text' : 'password'
  eye.textContent = show ? 'پنهان' : 'نمایش'
  eye.setAttribute('aria-label', eye.textContent)
  eye.setAttribute('aria-pressed', String(show))
}
