// The thread's pictures and videos: each file comes when its place nears the screen.
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { element, html, nodes, type Markup } from '../../core/markup'
import { S } from '../../core/state'
import { I } from '../../core/ui/icons'
import { setXfer, xferRing } from '../../core/ui/ring'
import { plainUrl } from '../saving/plain-file'
import { onceFar, whenNear } from './near-screen'
import { inTurn, isStored } from './turns'
import './lazy-media.css'

type Media = HTMLImageElement | HTMLVideoElement
/** What shows the file itself, not its tiny preview. */
const FILE = ':is(img:not(.media-thumb), video)'

const loadWhenNear = whenNear(place => void hydrateMedia(place))

export function observeMedia(root: HTMLElement): void {
  for (const place of $$('.media[data-src]:not(.hy-done)', root)) {
    if (!standsLoaded(place)) loadWhenNear(place)
  }
}

/** By message id, the place that shows its file. Each new picture of an album has the others drawn again. */
const loaded = new Map<number, WeakRef<HTMLElement>>()

/** Puts in what an earlier drawing of this message has loaded, so that nothing blinks. */
function standsLoaded(place: HTMLElement): boolean {
  const id = Number(place.dataset.media)
  const earlier = loaded.get(id)?.deref()
  if (earlier?.dataset.src === place.dataset.src) {
    place.replaceWith(earlier!)
    return true
  }
  // The bubble that it was sent from still stands, already under the stored message's id.
  const row = document.getElementById(`msg-${id}`)
  const sent = row && $<Media>(`.uploading > ${FILE}`, row)
  if (
    !sent ||
    !(sent instanceof HTMLVideoElement ? sent.readyState >= sent.HAVE_CURRENT_DATA : sent.complete && sent.naturalWidth)
  )
    return false
  $(FILE, place)!.replaceWith(sent)
  reveal(place, sent, id)
  return true
}

const started = new WeakSet<HTMLElement>()

/** A larger film costs many people more than they would pay for it, so it waits for a tap. */
const LIGHT = 3 * 1_048_576
/** Films for which somebody has tapped their ring: to have them, or to end that. */
const chosen = new Map<number, boolean>()

/** Whether a film comes by itself. What lies on the device costs nobody anything. */
export async function filmComes(message: Message): Promise<boolean> {
  const { id, file_size, _cipherFile, file_path } = message
  return (
    (chosen.get(id) ?? (file_size ?? 0) <= LIGHT) ||
    !!app.e2eeMediaCached(message) ||
    app._plainMedia.has(file_path!) ||
    isStored(_cipherFile ?? file_path!)
  )
}

/** Loads what belongs in this place and shows it. */
export async function hydrateMedia(place: HTMLElement): Promise<void> {
  const id = Number(place.dataset.media)
  const path = place.dataset.src
  const message = S.messages.find(one => one.id === id)
  const media = $<Media>(FILE, place)
  if (!message || !media || started.has(place)) return
  started.add(place)
  media.onload = media.onloadeddata = () => reveal(place, media, id)
  // The kept copy of an unsealed file may have made room for newer ones.
  let another = !message._enc && !!path
  media.onerror = () => {
    if (another) void loadFile(place, media, message)
    else giveUp(place, media, 'باز نشد')
    another = false
  }

  if (message._enc && !message._encFile) giveUp(place, media, '🔒 روی این دستگاه باز نمی‌شود')
  else if (!path) giveUp(place, media, 'باز نشد')
  else if (kindOf(media) === 'film' && !(await filmComes(message))) offer(place, I.dl, 'دانلود')
  else await loadFile(place, media, message)
}

/** Of a video the first moments, whose frame stands for it. */
function load(media: Media, url: string): void {
  media.src = media instanceof HTMLVideoElement ? `${url}#t=0.1` : url
}

/** The row may have been drawn again since the file was asked for. */
const progressOf =
  (id: number) =>
  (percent: number): void =>
    setXfer($(`#msg-${id} .media`), percent)

const kindOf = (media: Media): 'photo' | 'film' => (media instanceof HTMLVideoElement ? 'film' : 'photo')

/** By message id, what ends its download: a row that is drawn again shares it. */
const stops = new Map<number, AbortController>()

async function loadFile(place: HTMLElement, media: Media, message: Message): Promise<void> {
  const { id } = message
  const earlier = stops.get(id)
  const stop = earlier && !earlier.signal.aborted ? earlier : new AbortController()
  stops.set(id, stop)
  onceFar(place, () => {
    const drawnAgain = !place.isConnected && $(`#messages [data-media="${id}"]`)
    if (!drawnAgain) stop.abort()
  })
  place.setAttribute('aria-busy', 'true')
  const link = S.socket?.id
  const ring = $('.xfer', place)
  const button = $('.xf-btn', place)
  // A photo's ring only shows progress, so taps go through it to the picture.
  if (ring) ring.inert = kindOf(media) === 'photo'
  if (button && kindOf(media) === 'film') {
    button.replaceChildren(nodes(I.x))
    button.setAttribute('aria-label', 'لغو')
    button.onclick = event => {
      event.stopPropagation()
      chosen.set(id, false)
      stop.abort()
    }
  }
  try {
    load(media, await (message._encFile ? openSealed : bringPlain)(place, media, message, stop.signal))
  } catch (failure) {
    if ((failure as Error).name !== 'AbortError') return offerRetry(place, link)
    // What has come lies on the device: it goes on from there once somebody looks at it again.
    started.delete(place)
    place.removeAttribute('aria-busy')
    if (place.isConnected) loadWhenNear(place)
  } finally {
    if (stops.get(id) === stop) stops.delete(id)
  }
}

async function openSealed(place: HTMLElement, media: Media, message: Message, signal: AbortSignal): Promise<string> {
  const url =
    app.e2eeMediaCached(message) ??
    (await inTurn(kindOf(media), message.file_path!, () => app.e2eeMediaUrl(message, progressOf(message.id), signal)))
  // From now on the message names the opened file; a new drawing of its row knows the picture by that.
  return (place.dataset.src = url)
}

async function bringPlain(
  { dataset: { src } }: HTMLElement,
  media: Media,
  { id }: Message,
  signal: AbortSignal,
): Promise<string> {
  const path = src!
  return app._plainMedia.get(path) ?? inTurn(kindOf(media), path, () => plainUrl(path, progressOf(id), signal))
}

/** The ring's button brings the file. */
function offer(place: HTMLElement, sign: Markup, label: string): void {
  started.delete(place)
  place.removeAttribute('aria-busy')
  const ring = $('.xfer', place)
  const button = $('.xf-btn', place)
  if (!ring || !button) return
  ring.inert = false
  setXfer(place, 0)
  button.replaceChildren(nodes(sign))
  button.setAttribute('aria-label', label)
  button.onclick = event => {
    event.stopPropagation()
    chosen.set(Number(place.dataset.media), true)
    again(place)
  }
}

function again(place: HTMLElement): void {
  $('.media-again', place)?.remove()
  void hydrateMedia(place)
}

/** `link`: the one over which it was asked for. */
function offerRetry(place: HTMLElement, link?: string): void {
  offer(place, I.retry, 'تلاش دوباره')
  $('.xfer', place)?.after(
    element(html`
      <span class="media-again">دانلود نشد — دوباره بزن</span>
    `),
  )
  // Once the link is back nobody has to tap each of them. It may be by now.
  if (S.socket?.connected && S.socket.id !== link) again(place)
  else S.socket?.once('connect', () => again(place))
}

function reveal(place: HTMLElement, media: Media, id: number): void {
  media.onload = media.onloadeddata = null
  // Its address is given up in time, and a later drawing makes the browser read the file once more.
  media.onerror = () => startOver(place, media)
  const [width, height] =
    media instanceof HTMLVideoElement
      ? [media.videoWidth, media.videoHeight]
      : [media.naturalWidth, media.naturalHeight]
  if (width && height) app._mediaDims.set(id, [width, height])
  place.classList.add('hy-done')
  loaded.set(id, new WeakRef(place))
  emptied(place)
  if (media instanceof HTMLVideoElement && !$('.media-play', place)) {
    media.after(
      element(html`
        <span class="media-play"><span>${I.play}</span></span>
      `),
    )
  }
}

function startOver(place: HTMLElement, media: Media): void {
  media.onerror = null
  media.removeAttribute('src')
  started.delete(place)
  place.classList.remove('hy-done')
  place.append(element(xferRing()))
  loadWhenNear(place)
}

/** The rest of an album isn't touched, and the next drawing of the row tries again. */
function giveUp(place: HTMLElement, media: Media, words: string): void {
  media.onerror = media.onload = media.onloadeddata = null
  media.removeAttribute('src')
  emptied(place)
  place.append(
    element(html`
      <span class="media-note">${words}</span>
    `),
  )
}

/** Takes away what stood for the file. Behind a picture the skeleton would go on moving unseen, and the battery would pay for it. */
function emptied(place: HTMLElement): void {
  place.removeAttribute('aria-busy')
  for (const sign of $$('.xfer, .skeleton', place)) sign.remove()
}
