// Small pictures of highlights and of the stories in them.
import type { Story } from '../../types'
import type { Highlight } from './types'
import { SV_IC } from '../../icons'
import { safeBackground, svSrc } from '../../page/safe-looks'
import { html, type Markup } from '../../../core/markup'
import { NATIVE } from '../../../core/shell'
import { I } from '../../../core/ui/icons'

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
  // In the shell a player gets the whole film, however little of it is shown.
  if (type === 'video' && NATIVE)
    return html`
      <span class="thumb-words">${I.play}</span>
    `
  if (type === 'video')
    return html`
      <video src="${svSrc(file_path)}#t=0.1" muted playsinline preload="metadata"></video>
    `
  return html`
    <img src="${svSrc(file_path)}" alt="" loading="lazy" />
  `
}
