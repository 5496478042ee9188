import type { Message } from '../types'
import { $ } from '../../core/dom'
import { _mediaDims } from './pictures'

/**
 * Lets the browser load an unsealed picture or video from its place on the server.
 * A sealed one keeps its blurred preview: its bytes mean nothing to the browser.
 */
export function showPlainMedia(row: ParentNode, { id, _enc, pending }: Message): void {
  const holder = $('[data-src]:is(.media, .vnote)', row)
  const media = holder && $<HTMLImageElement | HTMLVideoElement>('img:not(.media-thumb), video', holder)
  const path = holder?.dataset.src
  if (!media || !path || _enc || pending) return
  const shown = (width: number, height: number): void => {
    if (width && height) _mediaDims.set(id, [width, height])
    holder.classList.add('hy-done')
  }
  if (media instanceof HTMLImageElement) {
    media.loading = 'lazy'
    media.onload = () => shown(media.naturalWidth, media.naturalHeight)
    media.src = path
  } else {
    media.onloadeddata = () => shown(media.videoWidth, media.videoHeight)
    media.src = `${path}#t=0.1`
  }
}
