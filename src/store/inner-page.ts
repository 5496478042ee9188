import { $ } from '../core/dom'
import { fmtWallet } from '../core/format'
import { navBack } from '../core/frame/back'
import { switchTab } from '../core/frame/dock'
import { fill, html, type Markup } from '../core/markup'
import { I } from '../core/ui/icons'

/** Draws a page that the dock doesn't lead to: its head has the way back. */
export function innerPage(view: HTMLElement, title: string, content: Markup): void {
  fill(
    view,
    html`
      <header class="shop-head is-inner">
        <button class="icon-button" data-back aria-label="بازگشت">${I.back}</button>
        <h1>${title}</h1>
        <span class="balance">
          <small>موجودی کیف پول</small>
          <span data-balance>${fmtWallet()}</span>
        </span>
      </header>
      ${content}
    `,
  )
  $('[data-back]', view)!.onclick = () => {
    if (!navBack()) switchTab('home')
  }
}
