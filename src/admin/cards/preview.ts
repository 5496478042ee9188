// What customers will see, above the form that makes it.
import { $ } from '../../core/dom'
import { element, html } from '../../core/markup'
import { I } from '../../core/ui/icons'
import { holdFocus } from '../../core/ui/layer'
import type { ConfirmOverlay } from '../../core/ui/questions'

/** Shows a preview on the whole screen; nothing in it can be tapped or filled in. */
export function showWhole(draw: (holder: HTMLElement) => void): void {
  const overlay = element<ConfirmOverlay>(html`
    <div class="ui-confirm adm-whole">
      <div class="sheet" role="dialog" aria-modal="true" aria-label="پیش‌نمایش" tabindex="-1">
        <header>
          <h2>مشتری این را می‌بیند</h2>
          <button type="button" class="button" data-close>${I.x}بستن</button>
        </header>
        <div data-inside inert></div>
      </div>
    </div>
  `)
  const inside = $('[data-inside]', overlay)!
  draw(inside)
  overlay._no = () => overlay.remove()
  overlay.onclick = ({ target }) => {
    if (target === overlay || (target as Element).closest('[data-close]')) overlay.remove()
  }
  document.body.append(overlay)
  holdFocus(overlay, overlay.firstElementChild as HTMLElement)
}
