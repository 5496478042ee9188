import { $ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { fill, html, type Part } from '../../core/markup'
import { beginOpening } from '../../core/opening'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { failedState, skeletonRows } from '../../core/ui/states'

export interface SheetContent {
  body: Part
  /** In place of the one that stood there while the server was asked. */
  title?: string
  wire?: (place: HTMLElement) => void
}

/** A quick answer opens the sheet whole; a slow one finds its place held. */
const QUICK_MS = 250

/** A sheet about what the server answers. `draw` may want no sheet: then it has said why. */
export async function askedSheet<Answer>(
  title: Part,
  ask: () => Promise<Answer>,
  draw: (answer: Answer) => SheetContent | undefined,
): Promise<void> {
  const opening = beginOpening('asked sheet')
  let panel: HTMLElement | undefined
  const over = (): boolean => opening.over || (!!panel && !panel.isConnected)
  const place = (): HTMLElement => {
    if (!panel)
      sheet(
        html`
          <h2>${title}</h2>
          <div class="asked"></div>
        `,
        opened => {
          panel = opened
        },
      )
    return $('.asked', panel)!
  }
  const read = async (): Promise<void> => {
    const slow = setTimeout(() => {
      if (!over()) fill(place(), skeletonRows(3))
    }, QUICK_MS)
    try {
      const answer = await ask()
      if (over()) return
      const content = draw(answer)
      if (!content) return panel && closeSheet()
      fill(
        place(),
        html`
          ${content.body}
        `,
      )
      if (content.title) $('h2', panel)!.textContent = content.title
      content.wire?.(place())
    } catch (failure) {
      const words = wordsOf(failure)
      if (over()) return
      fill(place(), failedState(words))
      $('[data-retry]', panel)!.onclick = () => void read()
    } finally {
      clearTimeout(slow)
    }
  }
  await read()
}
