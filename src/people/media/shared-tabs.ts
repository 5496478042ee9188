// What was shared in a chat, by kind, at the end of its profile.
import { renderSharedCat } from './shared-kinds'
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { IS_EN } from '../../core/build'
import { $, $$ } from '../../core/dom'
import { faNum } from '../../core/format'
import { fill, html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { beginOpening } from '../../core/opening'
import './shared.css'

const SHARED_TABS = {
  media: 'رسانه',
  files: 'فایل‌ها',
  music: 'موسیقی',
  voice: IS_EN ? 'Voice' : 'صدا',
  links: 'پیوندها',
  gifs: 'گیف',
} as const
export type SharedKind = keyof typeof SHARED_TABS

const TILES: readonly SharedKind[] = ['media', 'gifs']

/** Fills the page's place for shared media; a chat in which nothing was shared has none. */
export async function buildSharedTabs(layer: HTMLElement, chatId: number): Promise<void> {
  const { counts } = await api<{ counts: Partial<Record<SharedKind, number>> }>(`/chats/${chatId}/shared/counts`).catch(
    () => ({ counts: {} as never }),
  )
  const kinds = (Object.keys(SHARED_TABS) as SharedKind[]).filter(kind => (counts[kind] ?? 0) > 0)
  if (!kinds.length || !layer.isConnected) return
  const place = $('.pf-shared', layer)!
  fill(
    place,
    html`
      <div class="chips sh-tabs" role="tablist">
        ${kinds.map(
          kind => html`
            <button class="chip" role="tab" data-kind="${kind}">
              ${SHARED_TABS[kind]} ${' '}
              <small>${faNum(counts[kind])}</small>
            </button>
          `,
        )}
      </div>
      <div class="sh-body" role="tabpanel"></div>
    `,
  )
  const body = $('.sh-body', place)!
  const choose = (chosen: string): void => {
    for (const tab of $$('[data-kind]', place)) tab.setAttribute('aria-selected', String(tab.dataset.kind === chosen))
    void loadKind(body, chosen as SharedKind, chatId)
  }
  $('.sh-tabs', place)!.onclick = ({ target }) => {
    const tab = (target as Element).closest<HTMLElement>('[data-kind]')
    if (tab) choose(tab.dataset.kind!)
  }
  choose(kinds[0]!)
}

async function loadKind(body: HTMLElement, kind: SharedKind, chatId: number): Promise<void> {
  const loading = beginOpening('shared media')
  fill(body, TILES.includes(kind) ? GRID_COMING : ROWS_COMING)
  let items: Message[]
  try {
    ;({ items } = await api<{ items: Message[] }>(`/chats/${chatId}/shared/${kind}`))
  } catch {
    if (loading.over) return
    fill(
      body,
      html`
        <div class="sh-note" role="alert">
          <p>خطا</p>
          <button class="button small" data-again>دوباره</button>
        </div>
      `,
    )
    $('[data-again]', body)!.onclick = () => void loadKind(body, kind, chatId)
    return
  }
  // What doesn't open is shown closed.
  if (items.some(item => item.enc)) await app.e2eeDecryptMessages(items).catch(() => undefined)
  if (!loading.over && body.isConnected) renderSharedCat(body, kind, items, chatId)
}

const GRID_COMING: Markup = html`
  <div class="sh-grid" aria-busy="true">
    <span class="spoken">…</span>
    ${Array.from(
      { length: 6 },
      () => html`
        <span class="sh-tile skeleton"></span>
      `,
    )}
  </div>
`
const ROWS_COMING: Markup = html`
  <div class="rows sh-list" aria-busy="true">
    <span class="spoken">…</span>
    ${Array.from(
      { length: 3 },
      () => html`
        <div class="row">
          <span class="mark-box skeleton"></span>
          <span class="row-body"><span class="skeleton sh-line"></span></span>
        </div>
      `,
    )}
  </div>
`
