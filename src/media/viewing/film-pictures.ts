// Animated pictures and stickers are often kept as films. Where a picture was expected, such a film moves in its place: silently, over and over.
import { app } from '../../core/app'
import { $$, reducedMotion } from '../../core/dom'
import { attributes, element, html } from '../../core/markup'
import { S } from '../../core/state'

const FILM = /^[^#]*\/uploads\/[\w-]+\.(mp4|webm|mov)(\?|$)/

/** The film's path on the server, also where a local copy of it is shown. */
function filmOf(address: string | null): string | undefined {
  const path = [...app._plainMedia].find(([, local]) => local === address)?.[0] ?? address ?? ''
  return FILM.test(path) ? path : undefined
}

let sight: IntersectionObserver | undefined

/** It rests while nobody sees it, and where less motion is asked for. */
function moveInSight(film: HTMLVideoElement): void {
  if (!('IntersectionObserver' in globalThis)) return
  sight ??= new IntersectionObserver(entries => {
    for (const { target, isIntersecting } of entries as (IntersectionObserverEntry & { target: HTMLVideoElement })[]) {
      if (isIntersecting && !reducedMotion())
        target.play().catch(() => {
          /* a phone that saves its battery shows the first frame */
        })
      else target.pause()
    }
  })
  sight.observe(film)
}

function putFilm(picture: HTMLImageElement, path: string): void {
  const [width, height] = [picture.getAttribute('width'), picture.getAttribute('height')]
  const film = element<HTMLVideoElement>(html`
    <video
      class="${picture.className}"
      src="${path}#t=0.1"
      aria-label="${picture.alt}"
      ${width && height && attributes` width="${width}" height="${height}"`}
      muted
      loop
      playsinline
      disablepictureinpicture
      disableremoteplayback></video>
  `)
  // Whoever waits for the picture hears how it went.
  film.onloadeddata = () => picture.dispatchEvent(new Event('load'))
  film.onerror = () => {
    picture.dispatchEvent(new Event('error'))
    film.replaceWith(picture)
  }
  picture.replaceWith(film)
  moveInSight(film)
}

document.addEventListener(
  'error',
  event => {
    const picture = event.target
    const path = picture instanceof HTMLImageElement && filmOf(picture.getAttribute('src'))
    if (!path) return
    event.stopImmediatePropagation()
    putFilm(picture, path)
  },
  true,
)

// Pictures that were drawn before this file had loaded may have failed already, and fire no error any more.
for (const picture of $$<HTMLImageElement>('img[src*="/uploads/"]')) {
  const path = filmOf(picture.getAttribute('src'))
  if (path) putFilm(picture, path)
}
if (S.activeChat && $$('.media-note').some(note => filmOf(note.closest<HTMLElement>('.media')?.dataset.src ?? null)))
  app.renderMessages({ hold: true })
