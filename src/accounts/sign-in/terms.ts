// What people agree to when they register. Administrators may replace the text; this one always works.
import { $ } from '../../core/dom'
import { html, nodes, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { mdLite } from '../../core/ui/md-lite'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { DEFAULT_TERMS, TERMS_TITLE } from '../../core/words/terms'

declare module '../../core/state' {
  interface State {
    /** As the server last gave it, empty when it has none; absent until it has answered. */
    _terms?: string
  }
}

/** The terms without their title, which stands over the sheet already. */
const withoutTitle = (text: string): Markup => mdLite(text.replace(`# ${TERMS_TITLE}\n`, ''))

export function termsSheet(): void {
  sheet(
    html`
      <h2>${TERMS_TITLE}</h2>
      <div class="terms-text">${withoutTitle(S._terms || DEFAULT_TERMS)}</div>
      <div class="sheet-buttons"><button class="button main wide">متوجه شدم</button></div>
    `,
    panel => {
      $('.button', panel)!.onclick = closeSheet
      if (S._terms === undefined) void readTerms($('.terms-text', panel)!)
    },
  )
}

async function readTerms(shown: HTMLElement): Promise<void> {
  try {
    const info = await api<{ terms?: unknown }>('/shop/info')
    S._terms = typeof info.terms === 'string' ? info.terms.trim() : ''
  } catch {
    return /* the built-in text stays, and the next opening asks again */
  }
  if (S._terms && shown.isConnected) shown.replaceChildren(nodes(withoutTitle(S._terms)))
}
