import { $ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { fill, html, type Part } from '../../core/markup'
import { beginOpening } from '../../core/opening'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { failedState, skeletonRows } from '../../core/ui/states'

/** A quick answer opens the sheet whole; for a slow one its place is held. */
const QUICK_MS = 250

/** A sheet about what the server answers. `draw` may open no sheet: then it says why by itself and gives none back. */
export async function askedSheet<Answer>(title: Part, ask: () => Promise<Answer>, draw: (answer: Answer) => SheetContent | undefined): Promise<void> {
  const opening = beginOpening('asked sheet')
  let panel: HTMLElement | undefined
  const open = (): HTMLElement => {
    if (!panel) sheet(html`<h2>${title}</h2><div class="asked">${skeletonRows(3)}</div>`, opened => { panel = opened })
    return $('.asked', panel)!
  }
  const slow = setTimeout(() => { if (!opening.over) open() }, QUICK_MS)
  const over = (): boolean => opening.over || (!!panel && !panel.isConnected)
  try {
    const answer = await ask()
    clearTimeout(slow)
    if (over()) return
    const content = draw(answer)
    if (!content) return panel && closeSheet()
    const place = open()
    if (content.title) $('h2', panel)!.textContent = content.title
    fill(place, html`${content.body}`)
    content.wire?.(place)
  } catch (failure) {
    clearTimeout(slow)
    const words = wordsOf(failure)
    if (over()) return
    const place = open()
    fill(place, failedState(words))
    $('[data-retry]', place)!.onclick = () => void askedSheet(title, ask, draw)
  }
}

export interface SheetContent {
  body: Part
  /** In place of the one that stood there while the server was asked. */
  title?: string
  wire?: (place: HTMLElement) => void
}
