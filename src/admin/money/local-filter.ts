// Finds rows in a list that is on screen already.
import { $$ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { normSearch } from '../../core/text'
import { I } from '../../core/ui/icons'

export function searchField(id: string, hint: string, words = ''): Markup {
  return html`
    <label class="search adm-seek" data-noguard>
      ${I.search}
      <input
        id="${id}"
        type="search"
        autocomplete="off"
        enterkeyhint="search"
        placeholder="${hint}"
        aria-label="${hint}"
        value="${words}" />
    </label>
  `
}

/** Shows only the rows whose `data-find` holds the words; answers how many those are. */
export function filterRows(list: Element, words: string): number {
  const wanted = normSearch(words.trim())
  const rows = $$('[data-find]', list)
  for (const row of rows) row.hidden = !normSearch(row.dataset.find).includes(wanted)
  return rows.filter(row => !row.hidden).length
}
