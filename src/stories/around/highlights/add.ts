// Puts one story into a highlight, or makes a new one with it.
import type { Story } from '../../types'
import type { Highlight } from './types'
import { coverOf } from './cover'
import { highlightMaker } from './making'
import { nameField } from './name'
import { hlCover } from './pictures'
import { fillFrom, finish, saveSheet } from '../sheets'
import { join } from '../../steps'
import { $, $$ } from '../../../core/dom'
import { faNum } from '../../../core/format'
import { fill, html } from '../../../core/markup'
import { api } from '../../../core/net/api'
import { guardTap } from '../../../core/ui/guard'
import { toast } from '../../../core/ui/toast'

function addToHighlightSheet(story: Story): Promise<void> {
  const make = highlightMaker()
  const { form } = saveSheet({
    title: 'افزودن به هایلایت',
    note: 'استوریِ هایلایت‌شده بعد از ۲۴ ساعت هم روی پروفایلت می‌ماند — برای همان کسانی که استوری‌هایت را می‌بینند.',
    body: html`
      <div class="sheet-rows highlight-rows"></div>
      ${nameField('هایلایتِ جدید — نام…')}
    `,
    button: 'ساختن و افزودن',
    save: async () => {
      const title = $<HTMLInputElement>('input', form)!.value.trim()
      if (!title) return toast('نامِ هایلایت را بنویس')
      await make({ title, story_ids: [story.id], cover: coverOf([story]) })
      return 'هایلایت ساخته شد ⭐'
    },
  })
  const rows = $('.highlight-rows', form)!
  return fillFrom<{ highlights: Highlight[] }>(rows, '/highlights', ({ highlights }) => {
    fill(
      rows,
      html`
        ${highlights.map(
          one => html`
            <button type="button" class="row">
              ${hlCover(one)}
              <span class="row-body">
                <bdi class="row-title one-line">${one.title}</bdi>
                <span class="row-line">${faNum(one.count ?? 0)} استوری</span>
              </span>
            </button>
          `,
        )}
      `,
    )
    for (const [at, row] of $$<HTMLButtonElement>('.row', rows).entries())
      row.onclick = () =>
        void guardTap(row, () =>
          finish(form, async () => {
            await api(`/highlights/${highlights[at]!.id}/items`, { method: 'POST', body: { story_id: story.id } })
            return 'به هایلایت اضافه شد ⭐'
          }),
        )
  })
}

join({ addToHighlightSheet })
