// The circles on a person's page: stories that they keep on show.
import type { StoryGroup } from '../../types'
import type { Highlight } from './types'
import { hlCover } from './pictures'
import { highlightCoverSheet } from './cover'
import { newHighlightSheet } from './new'
import { highlightOrderSheet } from './order'
import { erase } from '../sheets'
import { SV_IC } from '../../icons'
import { storyHold, svAnchor } from '../../row/hold'
import { steps } from '../../steps'
import { $$ } from '../../../core/dom'
import { fill, html } from '../../../core/markup'
import { api } from '../../../core/net/api'
import { S } from '../../../core/state'
import { guard, guardTap } from '../../../core/ui/guard'
import { MI } from '../../../core/ui/icons'
import { showCtx } from '../../../core/ui/menu'
import { uiConfirm } from '../../../core/ui/questions'
import { toast } from '../../../core/ui/toast'
import './highlights.css'

/** Fills the place with them; `leave` runs just before one opens. */
export async function paintHighlights(box: HTMLElement, userId: number, leave?: () => void): Promise<void> {
  const own = userId === S.me?.id
  const again = () => void paintHighlights(box, userId, leave)
  const answer = await api<{ highlights?: Highlight[] }>(`/users/${userId}/highlights`).catch(() => undefined)
  // Without an answer the circles that stand there stay; one's own row can always take a new one.
  if (!box.isConnected || (!answer && (!own || box.childElementCount))) return
  const highlights = answer?.highlights ?? []
  fill(
    box,
    own || highlights.length
      ? html`
          <div class="highlights">
            ${
              own &&
              html`
                <button class="highlight new" aria-label="هایلایتِ جدید">
                  <span class="highlight-cover">${SV_IC.plus}</span>
                  جدید
                </button>
              `
            }
            ${highlights.map(
              one => html`
                <button class="highlight" data-highlight="${one.id}">
                  ${hlCover(one)}
                  <bdi class="one-line">${one.title}</bdi>
                </button>
              `,
            )}
          </div>
        `
      : html``,
  )
  for (const circle of $$<HTMLButtonElement>('.highlight', box)) {
    const highlight = highlights.find(({ id }) => id === Number(circle.dataset.highlight))
    circle.onclick = () =>
      void (highlight
        ? guardTap(circle, () => play(circle, highlight.id, leave, own && !leave ? again : undefined), 'باز نشد')
        : guardTap(circle, () => newHighlightSheet(circle, again)))
    if (own && highlight)
      storyHold(circle, () =>
        showCtx(
          [
            ['تغییرِ نام', () => steps.renameHighlight(highlight.id, highlight.title, again), '', MI.edit],
            ['تغییرِ کاور', () => highlightCoverSheet(highlight, again), '', MI.wallpaper],
            ...(highlights.length > 1
              ? [['جابه‌جا کردن', () => highlightOrderSheet(highlights, again), '', MI.select] as const]
              : []),
            ['حذفِ هایلایت', () => void remove(highlight, again), 'danger', MI.trash],
          ],
          null,
          svAnchor(circle),
        ),
      )
  }
}

async function play(circle: HTMLElement, id: number, leave?: () => void, onClose?: () => void): Promise<void> {
  const { highlight, group } = await api<{ highlight: Highlight; group: StoryGroup }>(`/highlights/${id}`)
  if (!circle.isConnected) return
  leave?.()
  steps.openStoryViewer([group], 0, { highlight: highlight.id, title: highlight.title, ...(onClose && { onClose }) })
}

async function remove({ id, title }: Highlight, again: () => void): Promise<void> {
  if (
    !(await uiConfirm(`هایلایتِ «${title}» حذف شود؟ استوری‌هایش فقط از روی پروفایل برداشته می‌شوند.`, {
      ok: 'حذف',
      danger: true,
    }))
  )
    return
  if (!(await guard(() => erase(`/highlights/${id}`), 'خطا'))) return
  toast('هایلایت حذف شد')
  again()
}
