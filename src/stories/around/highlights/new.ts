// A new highlight: first its stories, in the order in which they are tapped, then its name and cover.
import type { Story } from '../../types'
import { coverOf, hlCoverPicker } from './cover'
import { highlightMaker } from './making'
import { nameField } from './name'
import { hlThumb } from './pictures'
import { saveSheet } from '../sheets'
import { storyAgo } from '../../page/words'
import { $, $$ } from '../../../core/dom'
import { faNum } from '../../../core/format'
import { outside } from '../../../core/i18n/lang'
import { html } from '../../../core/markup'
import { api } from '../../../core/net/api'
import { toast } from '../../../core/ui/toast'

/** Nothing opens once the place from which it was asked for has gone. */
export async function newHighlightSheet(from: HTMLElement, onDone?: () => void): Promise<void> {
  const { stories } = await api<{ stories: Story[] }>('/stories/mine')
  if (!from.isConnected) return
  if (!stories.length) return toast('اول یک استوری بگذار — بعد می‌توانی آن را در هایلایت نگه داری')
  const chosen: Story[] = []
  const { form, submit } = saveSheet({
    title: 'هایلایتِ جدید',
    note: 'استوری‌هایی را که می‌خواهی روی پروفایلت بمانند انتخاب کن.',
    button: 'بعدی',
    body: html`
      <div class="pick-stories">
        ${stories.map(
          (story, at) => html`
            <button type="button" class="pick-story" data-at="${at}" aria-pressed="false">
              ${hlThumb(story)}
              <b></b>
              <small>${storyAgo(story.created_at)}</small>
            </button>
          `,
        )}
      </div>
    `,
    save: async () => nameSheet(chosen, onDone),
  })
  const tiles = $$('.pick-story', form)
  const draw = (): void => {
    for (const [at, tile] of tiles.entries()) {
      const place = chosen.indexOf(stories[at]!) + 1
      tile.setAttribute('aria-pressed', String(place > 0))
      $('b', tile)!.textContent = place ? faNum(place) : ''
    }
    submit.disabled = !chosen.length
  }
  for (const [at, tile] of tiles.entries())
    tile.onclick = () => {
      const place = chosen.indexOf(stories[at]!)
      if (place < 0) chosen.push(stories[at]!)
      else chosen.splice(place, 1)
      draw()
    }
  draw()
}

function nameSheet(stories: readonly Story[], onDone?: () => void): void {
  let cover = coverOf(stories)
  const make = highlightMaker()
  const { form } = saveSheet({
    title: 'نام و کاور',
    button: 'ساختن',
    body: html`
      ${nameField('نامِ هایلایت')}
      <div class="field">
        <span class="field-label">کاور</span>
        <div class="cover-box"></div>
      </div>
    `,
    save: async () => {
      await make({
        title: $<HTMLInputElement>('input', form)!.value.trim() || outside.words('هایلایت'),
        story_ids: stories.map(({ id }) => id),
        cover,
      })
      onDone?.()
      return 'هایلایت ساخته شد ⭐'
    },
  })
  hlCoverPicker($('.cover-box', form)!, stories, cover, path => {
    cover = path
  })
  setTimeout(() => $('input', form)?.focus(), 120)
}
