// A file of 200 bytes can hold a picture larger than a phone's memory, and drawing it stops the app for minutes.
// So each picture on the page stays unseen until its size is known: browsers read that without drawing it, in all formats that they know.
import { isPicked } from './file-address'

/** Pictures are made smaller than this before they are sent. */
export const MOST_PIXELS = 4096 * 4096
/** What lies within a message is only its blurred preview. */
const MOST_WITHIN = 100 * 100

/** Takes away one that is too large. Those that somebody here has just picked are their own camera's. */
function refuse(picture: HTMLImageElement): boolean {
  const { src, naturalWidth, naturalHeight } = picture
  const pixels = naturalWidth * naturalHeight
  if (pixels <= MOST_WITHIN || (pixels <= MOST_PIXELS && !src.startsWith('data:')) || isPicked(src)) return false
  picture.removeAttribute('src')
  return true
}

/** Whoever waits for it hears that it can't be shown, and never that it has loaded. */
function judge(picture: HTMLImageElement, loaded?: Event): void {
  if (picture.style.visibility) picture.style.visibility = ''
  if (!refuse(picture)) return
  loaded?.stopImmediatePropagation()
  picture.dispatchEvent(new Event('error'))
}

function look(picture: HTMLImageElement): void {
  if (picture.complete) judge(picture)
  // While somebody cuts their own photo, the one before stays until the new one is there.
  else if (!isPicked(picture.src)) picture.style.visibility = 'hidden'
}

export function refuseHugePictures(): void {
  new MutationObserver(changes => {
    for (const { target, addedNodes } of changes) {
      if (target instanceof HTMLImageElement) look(target)
      for (const added of addedNodes) {
        if (added instanceof HTMLImageElement) look(added)
        else if (added instanceof Element) for (const picture of added.getElementsByTagName('img')) look(picture)
      }
    }
  }).observe(document, { childList: true, subtree: true, attributeFilter: ['src'] })
  for (const ended of ['load', 'error'])
    document.addEventListener(
      ended,
      event => {
        if (event.target instanceof HTMLImageElement) judge(event.target, event)
      },
      true,
    )

  // Some are made ready before they come onto the page.
  // eslint-disable-next-line typescript/unbound-method -- it is called with its picture
  const { decode } = HTMLImageElement.prototype
  HTMLImageElement.prototype.decode = async function () {
    if (!this.complete)
      await new Promise(ended => {
        this.addEventListener('load', ended, { once: true })
        this.addEventListener('error', ended, { once: true })
      })
    refuse(this)
    return decode.call(this)
  }
}
