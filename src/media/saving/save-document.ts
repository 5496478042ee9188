// A tap on a file's card in the thread: a ring shows how far the file has come, and its ✕ stops it.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { Explained, tellFailure } from '../../core/failures'
import { element, html } from '../../core/markup'
import { mediaPath } from '../../core/safe'
import { S } from '../../core/state'
import { setXfer, xferRing } from '../../core/ui/ring'
import { toast } from '../../core/ui/toast'
import { downloadWithProgress } from './download'
import { saveToDevice } from './save'
import { LOCKED } from './save-media'

const NOT_LOADED = 'دانلود ناموفق بود'

/** By message id. */
const coming = new Set<number>()

export async function downloadFile(id: number, card: HTMLElement): Promise<void> {
  const message = S.messages.find(one => one.id === id)
  if (!message?.file_path || message.pending || coming.has(id)) return
  if (message._enc && !message._encFile) return toast(LOCKED)

  coming.add(id)
  const stop = new AbortController()
  const ring = new RingCard(card, () => stop.abort())
  const onProgress = (percent: number): void => ring.show(percent)
  try {
    const path = mediaPath(message.file_path)
    const file = message._encFile
      ? await app.e2eeMediaBlob(message, onProgress, stop.signal)
      : path && (await downloadWithProgress(path, onProgress, stop.signal))
    if (!file) throw new Explained(NOT_LOADED)
    if (stop.signal.aborted) return
    const told = await saveToDevice(file, message.file_name || 'file')
    if (told) toast(told)
  } catch (failure) {
    if (!stop.signal.aborted) tellFailure(failure, NOT_LOADED)
  } finally {
    coming.delete(id)
    ring.end()
  }
}

/** The card while its file comes. It holds a button of its own, so it takes the place of the card, which is one. */
class RingCard {
  private readonly ring: HTMLElement
  constructor(
    private card: HTMLElement,
    stop: () => void,
  ) {
    this.ring = element(html`
      <div class="file">${xferRing(true)}</div>
    `)
    this.ring.append(card.lastElementChild!.cloneNode(true))
    $('.xf-btn', this.ring)!.onclick = event => {
      event.stopPropagation()
      stop()
    }
    change(card, this.ring)
  }

  show(percent: number): void {
    // Its row may have been drawn again.
    const fresh = !this.ring.isConnected && $(`#messages [data-file="${this.card.dataset.file}"]`)
    if (fresh) {
      change(fresh, this.ring)
      this.card = fresh
    }
    setXfer(this.ring, percent)
  }

  end(): void {
    change(this.ring, this.card)
  }
}

/** Puts one element in another's place, and the keyboard's focus with it. */
function change(from: HTMLElement, to: HTMLElement): void {
  const focused = from.contains(document.activeElement)
  from.replaceWith(to)
  if (focused) (to.matches('button') ? to : $('button', to))?.focus({ preventScroll: true })
}
