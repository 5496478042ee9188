// The stickers in the panel: the latest, one's own, and the packs.
import type { Chat } from '../../chats/types'
import { $ } from '../../core/dom'
import { html, nodes, type Markup } from '../../core/markup'
import { mediaPath } from '../../core/safe'
import { S } from '../../core/state'
import { guardTap } from '../../core/ui/guard'
import { I, icon } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { pickFile } from '../attach/pick-file'
import {
  addOwn,
  changeStickers,
  recentDrop,
  recentGet,
  ST_RECENT_KEY,
  stickerCatalog,
  type StickerCatalog,
  type StickerPack,
} from './catalogue'
import { countOf, installPack } from './packs'
import { stickerPacksSheet } from './packs-sheet'
import { pick } from './send-picked'
import { wireTabs } from './strip'

const LOADING = html`
  <div class="em-body">
    <div class="st-grid" role="status" aria-label="در حال بارگذاری…">
      ${Array.from(
        { length: 12 },
        () => html`
          <div class="st"><span class="skeleton"></span></div>
        `,
      )}
    </div>
  </div>
`

/** What is held already stands there at once, and the server's answer corrects it. */
export async function loadStickers(page: HTMLElement, chat: Chat): Promise<void> {
  if (S.stickerData) draw(page, chat, S.stickerData)
  else if (!$('.em-tabs', page)) page.replaceChildren(nodes(LOADING))
  const fresh = await stickerCatalog(true)
  if (fresh && page.isConnected) draw(page, chat, fresh)
}

const sticker = (path: string, off?: Markup): Markup => html`
  <div>
    <button class="st" data-pick="${path}" aria-label="استیکر">
      <img src="${mediaPath(path)}" alt="" loading="lazy" />
    </button>
    ${off}
  </div>
`
export const offButton = (id: number, path: string): Markup => html`
  <button class="st-off" data-off="${id}" data-path="${path}" aria-label="حذف">${I.x}</button>
`
const gridOf = (stickers: StickerPack['stickers']): Markup => html`
  <div class="st-grid">${stickers.map(({ file_path }) => sticker(file_path))}</div>
`

interface Section {
  key: string
  name: string
  sign: Markup
  button?: Markup
  content: Markup
}

function sectionsOf({ mine, packs, shared, featured }: StickerCatalog): Section[] {
  const recent = recentGet(ST_RECENT_KEY)
  const own = mine.filter(({ kind }) => kind !== 'gif')
  return [
    ...(recent.length
      ? [
          {
            key: 'recent',
            name: 'اخیر',
            sign: icon('clock'),
            content: gridOf(recent.map(file_path => ({ file_path }))),
          },
        ]
      : []),
    {
      key: 'mine',
      name: 'استیکرهای من',
      sign: icon('star'),
      button: html`
        <button data-add>${I.plus}افزودن</button>
      `,
      content: own.length
        ? html`
            <div class="st-grid">${own.map(({ id, file_path }) => sticker(file_path, offButton(id, file_path)))}</div>
          `
        : html`
            <p class="muted">با «افزودن» از گالری استیکر بساز — یا روی استیکری در چت بزن و «ذخیره» را بزن</p>
          `,
    },
    ...(shared.length ? [{ key: 'shared', name: 'استیکرهای جامعه', sign: I.users, content: gridOf(shared) }] : []),
    ...packs
      .filter(({ stickers }) => stickers.length)
      .map(({ id, title, stickers }) => ({
        key: `p${id}`,
        name: title || 'پک',
        sign: html`
          <img src="${mediaPath(stickers[0]!.file_path)}" alt="" />
        `,
        button: html`
          <button data-pack="${id}" aria-label="برداشتنِ این پک">${I.x}</button>
        `,
        content: gridOf(stickers),
      })),
    ...(featured.length
      ? [
          {
            key: 'more',
            name: 'پک‌های پیشنهادی',
            sign: I.plus,
            content: html`
              ${featured.map(
                pack => html`
                  <div class="st-pack">
                    <div class="st-head">
                      <h3>
                        <b dir="auto">${pack.title}</b>
                        ${' '}
                        <small>${countOf(pack)}</small>
                      </h3>
                      <button data-pack="${pack.id}" data-on>افزودن</button>
                    </div>
                    <div class="st-some">
                      ${pack.stickers.slice(0, 5).map(
                        ({ file_path }) => html`
                          <img src="${mediaPath(file_path)}" alt="" loading="lazy" />
                        `,
                      )}
                    </div>
                  </div>
                `,
              )}
            `,
          },
        ]
      : []),
  ]
}

function draw(page: HTMLElement, chat: Chat, catalog: StickerCatalog): void {
  const scrolled = $('.em-body', page)?.scrollTop ?? 0
  const sections = sectionsOf(catalog)
  page.replaceChildren(
    nodes(html`
      <div class="em-tabs st-tabs">
        ${sections.map(
          ({ key, name, sign }) => html`
            <button data-to="${key}" aria-label="${name}">${sign}</button>
          `,
        )}
        <button data-packs aria-label="مدیریتِ پک‌ها">${icon('settings')}</button>
      </div>
      <div class="em-body">
        ${sections.map(
          ({ key, name, button, content }) => html`
            <section data-section="${key}">
              <div class="st-head">
                <h3>${name}</h3>
                ${button}
              </div>
              ${content}
            </section>
          `,
        )}
      </div>
    `),
  )
  const body = $('.em-body', page)!
  body.scrollTop = scrolled
  wireTabs($('.em-tabs', page)!, body)
  const again = (): Promise<void> => loadStickers(page, chat)
  $('[data-packs]', page)!.onclick = () => void stickerPacksSheet(() => void again())
  body.onclick = ({ target, timeStamp }) => {
    const button = (target as Element).closest('button')
    if (!button) return
    const { pick: picked, off, path, pack, on, add } = button.dataset
    if (picked) return pick(chat, 'sticker', picked, timeStamp)
    if (add !== undefined)
      return pickFile(
        'image/png,image/webp,image/gif,image/jpeg,video/webm,video/mp4',
        file =>
          void guardTap(
            button,
            async () => {
              await addOwn(file, 'sticker')
              toast('استیکر اضافه شد ✅')
              await again()
            },
            'خطا',
          ),
      )
    void guardTap(
      button,
      async () => {
        if (off) {
          await changeStickers(`mine/${off}`, undefined, 'DELETE')
          recentDrop(ST_RECENT_KEY, path!)
        } else await installPack(Number(pack), on !== undefined)
        await again()
      },
      'خطا',
    )
  }
}
