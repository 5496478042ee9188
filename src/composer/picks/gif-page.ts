// The animated pictures in the panel.
import type { Chat } from '../../chats/types'
import { $, reducedMotion } from '../../core/dom'
import { html, nodes, type Markup } from '../../core/markup'
import { mediaPath } from '../../core/safe'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { STARTER_GIFS } from '../../core/ui/emoji'
import { guardTap } from '../../core/ui/guard'
import { I } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { confirmMedia } from '../attach/late-sheets'
import { backIn, pickFile } from '../attach/pick-file'
import {
  addOwn,
  changeStickers,
  GIF_RECENT_KEY,
  recentDrop,
  recentGet,
  stickerCatalog,
  type StickerCatalog,
} from './catalogue'
import { GIF_ADDED } from './save-gif'
import { pick } from './send-picked'
import { offButton } from './sticker-page'

const NONE: Pick<StickerCatalog, 'mine' | 'gif_packs'> = { mine: [], gif_packs: [] }
/** So much of the section before stays in sight. */
const ABOVE_PX = 44

export async function loadGifs(page: HTMLElement, chat: Chat): Promise<void> {
  draw(page, chat, S.stickerData ?? NONE)
  const fresh = await stickerCatalog(true)
  if (fresh && page.isConnected) draw(page, chat, fresh)
}

const gif = (path: string, off?: Markup): Markup => html`
  <div>
    <button class="gif" data-pick="${path}" aria-label="گیف">
      <img src="${mediaPath(path)}" alt="" loading="lazy" />
    </button>
    ${off}
  </div>
`
const gridOf = (gifs: Markup[]): Markup => html`
  <div class="gif-grid">${gifs}</div>
`

function draw(page: HTMLElement, chat: Chat, { mine, gif_packs: packs }: typeof NONE): void {
  const recent = recentGet(GIF_RECENT_KEY)
  const own = mine.filter(({ kind }) => kind === 'gif')
  const sections: [name: string, content: Markup][] = [
    ...(recent.length ? [['اخیر', gridOf(recent.map(path => gif(path)))] as [string, Markup]] : []),
    [
      'گیف‌های من',
      own.length
        ? gridOf(own.map(({ id, file_path }) => gif(file_path, offButton(id, file_path))))
        : html`
            <p class="muted">گیفی ذخیره نکرده‌ای — روی گیفی در چت نگه دار و «ذخیره در گیف‌های من» را بزن</p>
          `,
    ],
    ...packs.map(({ title, stickers }): [string, Markup] => [
      title,
      gridOf(stickers.map(({ file_path }) => gif(file_path))),
    ]),
    ['پیشنهادی', gridOf(STARTER_GIFS.map(path => gif(path)))],
  ]
  const scrolled = $('.em-body', page)?.scrollTop ?? 0
  page.replaceChildren(
    nodes(html`
      <div class="em-body">
        <div class="gif-tools">
          <button class="button" data-add>${I.plus}افزودن به «گیف‌های من»</button>
          <button class="button" data-gallery>ارسال از گالری</button>
        </div>
        ${
          sections.length > 2 &&
          html`
            <div class="chips">
              ${sections.map(
                ([name], at) => html`
                  <button class="chip" data-to="${at}">${name}</button>
                `,
              )}
            </div>
          `
        }
        ${sections.map(
          ([name, content], at) => html`
            <section data-section="${at}">
              <h3>${name}</h3>
              ${content}
            </section>
          `,
        )}
      </div>
    `),
  )
  const body = $('.em-body', page)!
  body.scrollTop = scrolled
  body.onclick = ({ target, timeStamp }) => {
    const button = (target as Element).closest('button')
    if (!button) return
    const { pick: picked, off, path, to, add } = button.dataset
    if (picked) pick(chat, 'image', picked, timeStamp)
    else if (to)
      body.scrollTo({
        top: $(`[data-section="${to}"]`, body)!.offsetTop - ABOVE_PX,
        behavior: reducedMotion() ? 'instant' : 'smooth',
      })
    else if (add !== undefined)
      pickFile(
        'image/gif,image/webp,video/mp4,video/webm,video/quicktime',
        file =>
          void guardTap(
            button,
            async () => {
              await addOwn(file, 'gif')
              toast(GIF_ADDED)
              await loadGifs(page, chat)
            },
            'خطا',
          ),
      )
    else if (off)
      void guardTap(
        button,
        async () => {
          await changeStickers(`mine/${off}`, undefined, 'DELETE')
          recentDrop(GIF_RECENT_KEY, path!)
          await loadGifs(page, chat)
        },
        'خطا',
      )
    else if (!app.mediaRefused(chat)) {
      app._composer?.closePicker()
      pickFile('image/gif,video/mp4,video/webm', backIn(chat, confirmMedia))
    }
  }
}
