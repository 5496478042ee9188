// At a desk the open tool stands beside the list, and the list stays alive: leaving a changed form by it asks first.
import { $, $$, appRoot } from '../../core/dom'
import { admAskDiscard, holdsChanges } from './guard'
import { admClose, admTagChild } from './stack'
import { ADM, openSheet, type KitOverlay } from './state'

const atDesk = (): boolean =>
  appRoot.classList.contains('area-admin') && !!globalThis.matchMedia?.('(min-width: 900px)').matches

/** The keyboard may go from the tool to the list and back. */
export function besideList(overlay: KitOverlay): void {
  if (!atDesk()) return
  overlay.dataset.beside = ''
  overlay.firstElementChild!.removeAttribute('aria-modal')
}

let opened = ''

/** Marks in the list what has opened the tool beside it; lists that were drawn anew call it again. */
export function markOpened(root: ParentNode = appRoot): void {
  for (const control of $$('[data-opens]', root)) {
    if (opened && control.dataset.opens === opened) control.setAttribute('aria-current', 'true')
    else control.removeAttribute('aria-current')
  }
}

/** What in the list opens another tool, or draws another list. */
const LEADS_AWAY = '[data-opens], [data-leaves], #nav button'

/** Wired once a page. */
export function wireDesk(): void {
  let allowed: Element | undefined
  appRoot.addEventListener(
    'click',
    event => {
      ADM.flow = null
      ADM.nav = 0
      const control = (event.target as Element).closest<HTMLElement>(LEADS_AWAY)
      const overlay = openSheet()
      if (control && control !== allowed && holdsChanges(overlay)) {
        event.preventDefault()
        event.stopImmediatePropagation()
        void admAskDiscard().then(leave => {
          if (!leave || openSheet() !== overlay) return
          admClose()
          // The list may have been drawn anew under the question.
          allowed = control.isConnected
            ? control
            : ($(`[data-opens="${CSS.escape(control.dataset.opens ?? '')}"]`, appRoot) ?? undefined)
          ;(allowed as HTMLElement | undefined)?.click()
          allowed = undefined
        })
        return
      }
      // Beside another section it would be a sheet that nobody has opened.
      if (control?.closest('#nav') && overlay?._adm) admClose()
      if (control?.dataset.opens) {
        opened = control.dataset.opens
        markOpened()
      }
    },
    true,
  )

  let above: KitOverlay | null = null
  new MutationObserver(() => {
    admTagChild()
    // What the tool has changed shows on the page beneath as well.
    if (above?._adm && above !== openSheet()) $('#admPane')?.dispatchEvent(new Event('adm-left'))
    above = openSheet()
    if (!opened || openSheet()) return
    opened = ''
    markOpened()
  }).observe(document.body, { childList: true })
}
