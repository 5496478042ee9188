// The story maker: a photo, a video or a coloured ground, and everything that can be put on it.
import { STORY_FILTERS, storyFilterCss } from './filters'
import { wireGestures } from './gestures'
import type { Maker } from './maker'
import { press } from './colours'
import { penHtml, wirePen } from './pen'
import { wirePublishing } from './publishing'
import { changeSticker, stickerSheet } from './stickers'
import { editText } from './text-editor'
import { SV_IC } from '../icons'
import { boxLines } from '../page/boxes'
import { storyElHtml } from '../page/elements'
import { STORY_BGS } from '../page/safe-looks'
import { join } from '../steps'
import { $, $$ } from '../../core/dom'
import { fmtSize } from '../../core/format'
import { element, fill, html, type Markup } from '../../core/markup'
import { haptic } from '../../core/shell'
import { S } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { dropUrl, urlOf } from '../../core/ui/file-address'
import { holdFocus } from '../../core/ui/layer'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import './maker.css'

/** The largest video that a story takes. */
const STORY_MAX = 150 * 1_048_576
const LEAVING_MS = 220

/** Some phones give a video no type. */
export function groundOf(file?: Pick<File, 'type' | 'name'>): Maker['ground'] {
  if (!file) return 'colour'
  return file.type.startsWith('video/') || /\.(mp4|mov|webm|m4v)$/i.test(file.name) ? 'video' : 'photo'
}

interface Layer extends HTMLElement {
  _back?: () => void
  _close?: () => void
}

/** `everyone` lights the button for all of the service's people. */
function openStoryCreator(file?: File, { everyone = false }: { everyone?: boolean } = {}): void {
  const ground = groundOf(file)
  if (ground === 'video' && file!.size > STORY_MAX)
    return toast(`ویدیو بیش از ۱۵۰ مگابایت است (${fmtSize(file!.size)}) — کوتاه‌تر یا کم‌حجم‌تر بگیرید`)
  $('#storyCreator')?.remove()
  const address = file ? urlOf(file) : ''
  const root = element<Layer>(creatorHtml(ground, address, everyone))
  const frame = $('.story-frame', root)!
  const elements = $('.sx-elements', root)!
  const flashed = $('.sx-flash', root)!
  const hint = $('.sx-hint', root)
  const ended = new AbortController()

  const maker: Maker = {
    root,
    frame,
    file,
    ground,
    els: [],
    strokes: [],
    bg: 0,
    filter: 0,
    fit: 'cover',
    drawEls: () => {
      fill(
        elements,
        html`
          ${maker.els.map((one, at) => storyElHtml(one, at, { live: true }))}
        `,
      )
      boxLines($$('.se-text', elements))
      if (hint) hint.hidden = maker.els.length + maker.strokes.length > 0
    },
    flash: words => {
      flashed.textContent = words
      flashed.classList.remove('go')
      // Measured, so that the same movement begins anew.
      flashed.getBoundingClientRect()
      flashed.classList.add('go')
    },
    close: () => {
      ended.abort()
      if (file) dropUrl(file)
      root.classList.add('leaving')
      root.classList.remove('open')
      setTimeout(() => root.remove(), LEAVING_MS)
    },
  }

  const redrawStrokes = wirePen(maker, () => {
    root.classList.remove('drawing')
    maker.drawEls()
  })
  addEventListener('resize', redrawStrokes, { signal: ended.signal })
  $('#sxPen', root)!.onclick = () => root.classList.add('drawing')
  $('#sxSticker', root)!.onclick = () => stickerSheet(maker)
  $('#sxText', root)!.onclick = () => editText(maker)

  const swatches = $$('.sx-swatches > .swatch', root)
  const setBg = (at: number): void => {
    maker.bg = at
    $('.sx-ground', root)!.style.background = STORY_BGS[at]!
    press(swatches, swatches[at])
    swatches[at]!.scrollIntoView({ inline: 'center', block: 'nearest' })
    haptic()
  }
  for (const [at, swatch] of swatches.entries()) swatch.onclick = () => setBg(at)
  wireGestures(maker, {
    swiped: step => {
      if (ground === 'photo') setFilter(maker, around(maker.filter + step, STORY_FILTERS.length))
      else if (ground === 'colour') setBg(around(maker.bg + step, STORY_BGS.length))
    },
    tapped: one => {
      if (one?.t === 'text') editText(maker, maker.els.indexOf(one))
      else if (one) changeSticker(maker, one)
      else if (ground === 'colour' && !maker.els.some(({ t }) => t === 'text')) editText(maker)
    },
  })
  if (ground === 'photo') wirePhoto(maker)
  wirePublishing(maker)

  const leave = async (): Promise<void> => {
    const empty = !maker.els.length && !maker.strokes.length
    if (empty || (await uiConfirm('این استوری دور ریخته شود؟', { ok: 'دور بریز', danger: true }))) maker.close()
  }
  $('#sxClose', root)!.onclick = () => void leave()
  // Back keeps what is being written; it has no other way out either.
  root._back = () => {
    const editor = $<Layer>('.sx-edit', root)
    if (editor) editor._back!()
    else void leave()
  }

  root._close = () => maker.close()

  document.body.append(root)
  redrawStrokes()
  holdFocus(root, root)
  requestAnimationFrame(() => root.classList.add('open'))
}

const around = (at: number, count: number): number => (at + count) % count

function setFilter(maker: Maker, at: number): void {
  const filter = STORY_FILTERS[at]!
  const tint = $('.sx-tint', maker.root)!
  maker.filter = at
  $('.sx-ground', maker.root)!.style.filter = storyFilterCss(filter)
  tint.style.background = filter.tint?.[0] ?? 'transparent'
  tint.style.opacity = String(filter.tint?.[1] ?? 0)
  maker.flash(filter.name)
  haptic()
}

const SWIPE_HINT_MS = 500

function wirePhoto(maker: Maker): void {
  const { root, els } = maker
  const fit = $('#sxFit', root)!
  const photo = $<HTMLImageElement>('.sx-photo', root)!
  fit.onclick = () => {
    maker.fit = maker.fit === 'cover' ? 'contain' : 'cover'
    fit.setAttribute('aria-pressed', String(maker.fit === 'contain'))
    root.classList.toggle('whole', maker.fit === 'contain')
  }
  photo.onerror = () => {
    if (root.classList.contains('leaving')) return
    maker.close()
    toast('این عکس باز نشد — عکسِ دیگری انتخاب کن')
  }
  setTimeout(() => {
    // Whoever has swiped already reads the filter's name.
    if (root.isConnected && !els.length && !maker.filter && !$('.sx-edit', root))
      maker.flash('برای فیلتر، عکس را به چپ و راست بکش')
  }, SWIPE_HINT_MS)
}

const GROUNDS: Record<Maker['ground'], (address: string) => Markup> = {
  colour: () => html`
    <div class="sx-ground" style="background: ${STORY_BGS[0]}"></div>
  `,
  photo: address => html`
    <div class="sx-ground">
      <img class="sx-behind" src="${address}" alt="" />
      <img class="sx-photo" src="${address}" alt="" />
      <div class="sx-tint"></div>
    </div>
  `,
  video: address => html`
    <div class="sx-ground"><video src="${address}" muted playsinline loop autoplay></video></div>
  `,
}

function creatorHtml(ground: Maker['ground'], address: string, everyone: boolean): Markup {
  const { display_name: title, avatar, role } = S.me ?? {}
  const forAll = role === 'admin'
  const colour = ground === 'colour'
  return html`
    <div
      id="storyCreator"
      class="${forAll && 'with-all'}"
      role="dialog"
      aria-modal="true"
      aria-label="استوریِ جدید"
      tabindex="-1">
      <div class="story-frame">
        ${GROUNDS[ground](address)}
        <canvas class="sx-strokes"></canvas>
        <i class="sx-guide down"></i>
        <i class="sx-guide across"></i>
        <div class="sx-elements"></div>
        ${
          colour &&
          html`
            <p class="sx-hint">برای نوشتن بزن</p>
          `
        }
        <p class="sx-flash" aria-live="polite"></p>
        <span class="sx-bin">${SV_IC.bin}</span>
      </div>
      <div class="sx-top sx-tools">
        <button id="sxClose" class="sx-tool" aria-label="بستن">${SV_IC.close}</button>
        ${
          ground === 'photo' &&
          html`
            <button id="sxFit" class="sx-tool" aria-label="جا دادنِ عکس" aria-pressed="false">${SV_IC.fit}</button>
          `
        }
        <button id="sxPen" class="sx-tool" aria-label="قلم">${SV_IC.pen}</button>
        <button id="sxSticker" class="sx-tool" aria-label="استیکر">${SV_IC.sticker}</button>
        <button id="sxText" class="sx-tool" aria-label="متن"><span class="ltr">Aa</span></button>
      </div>
      ${penHtml()}
      ${
        colour &&
        html`
          <div class="sx-swatches">
            ${STORY_BGS.map(
              (one, at) => html`
                <button class="swatch" aria-label="پس‌زمینه" aria-pressed="${String(!at)}" style="--c: ${one}"></button>
              `,
            )}
          </div>
        `
      }
      <div class="sx-foot">
        ${
          forAll &&
          html`
            <button class="button all${everyone && ' lit'}">📣 همهٔ کاربرها</button>
          `
        }
        <button id="sxFriends" class="button">
          <span class="star-disc">${SV_IC.star}</span>
          دوستانِ نزدیک
        </button>
        <button id="sxPublish" class="button main">${avatarHtml({ title, avatar })}استوری شما</button>
      </div>
    </div>
  `
}

join({ openStoryCreator })
