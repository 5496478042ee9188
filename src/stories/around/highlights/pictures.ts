// Small pictures of highlights and of the stories in them.
import type { Story } from '../../types'
import type { Highlight } from './types'
import { SV_IC } from '../../icons'
import { safeBackground, svSrc } from '../../page/safe-looks'
import { html, type Markup } from '../../../core/markup'

const FIRST_WORDS = 24

/** The circle with its cover, else a star on its colour. */
export function hlCover({ cover, bg }: Pick<Highlight, 'cover' | 'bg'>): Markup {
  const address = svSrc(cover)
  return address
    ? html`
        <span class="highlight-cover"><img src="${address}" alt="" loading="lazy" /></span>
      `
    : html`
        <span class="highlight-cover" style="background: ${safeBackground(bg)}">${SV_IC.star}</span>
      `
}

/** A story in a list to choose from. */
export function hlThumb({ type, file_path, caption, bg_color }: Story): Markup {
  if (type === 'text')
    return html`
      <span class="thumb-words" dir="auto" style="background: ${safeBackground(bg_color)}">
        ${Array.from(caption).slice(0, FIRST_WORDS).join('')}
      </span>
    `
  if (type === 'video')
    return html`
      <video src="${svSrc(file_path)}#t=0.1" muted playsinline preload="metadata"></video>
    `
  return html`
    <img src="${svSrc(file_path)}" alt="" loading="lazy" />
  `
}
