// Pictures and videos to leaf through: those of the open chat, or any list.
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { html, nodes } from '../../core/markup'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { I } from '../../core/ui/icons'
import { uiConfirm } from '../../core/ui/questions'
import { lightboxSingle } from './photo-viewer'
import { saveSharedItem, type ViewerItem } from '../saving/save-media'
import { openViewer, show, showComing, showMedia } from './viewer'
import { attachViewerDrag } from './viewer-drag'

/** The chat's pictures and videos, from this message on. One-time media aren't among them: looking uses them up. */
export function openGallery(startId: number): void {
  const items = S.messages.filter(
    ({ type, file_path, view_ttl }) => (type === 'image' || type === 'video') && file_path && !view_ttl,
  )
  const start = items.findIndex(({ id }) => id === startId)
  const chat = S.activeChat
  if (start >= 0) {
    return openPages(items, start, {
      toMessage: ({ id }) => {
        if (document.getElementById(`msg-${id}`)) app.gotoMsg(id)
        else if (chat) void app.openChat(chat.id, id)
      },
    })
  }
  const other = S.messages.find(({ id }) => id === startId)
  // The path of a sealed file leads to nothing that could be looked at.
  if (other?.file_path && !other.view_ttl && !other._enc) lightboxSingle(other.file_path)
}

export interface MediaListOptions {
  /** Deletes an item; false when it stays. */
  onDelete?: (item: ViewerItem, index: number) => unknown
  /** The chat that the items are from: each then leads to its message. */
  chatId?: number
}

export function openMediaList(
  items: readonly ViewerItem[],
  start = 0,
  { onDelete, chatId }: MediaListOptions = {},
): void {
  if (!items.length) return
  openPages([...items], Math.max(0, Math.min(items.length - 1, start)), {
    ...(onDelete && { onDelete }),
    ...(chatId && {
      toMessage: ({ id }: ViewerItem) => {
        app.closeProfileOverlay()
        void app.openChat(chatId, id)
      },
    }),
  })
}

interface PageActions {
  toMessage?: (item: ViewerItem) => void
  onDelete?: MediaListOptions['onDelete']
}

function openPages(items: ViewerItem[], at: number, { toMessage, onDelete }: PageActions): void {
  const { layer, stage, close } = openViewer(() => saveSharedItem(items[at]!), {
    controls: html`
      ${
        onDelete &&
        html`
          <button class="icon-button" data-delete aria-label="حذف">${I.trash}</button>
        `
      }
      ${
        toMessage &&
        html`
          <button class="viewer-goto" data-goto>رفتن به پیام${I.chevron}</button>
        `
      }
    `,
  })
  // Left is left in every language: so the finger moves.
  layer.append(
    nodes(html`
      <div class="viewer-steps" dir="ltr">
        <button class="icon-button" data-back aria-label="قبلی">${I.back}</button>
        <button class="icon-button" data-on aria-label="بعدی">${I.back}</button>
      </div>
      <p class="viewer-count" dir="ltr" aria-live="polite"></p>
    `),
  )
  const back = $('[data-back]', layer)!
  const on = $('[data-on]', layer)!

  const draw = (): void => {
    $('.viewer-count', layer)!.textContent = items.length > 1 ? `${faNum(at + 1)} / ${faNum(items.length)}` : ''
    // A button that goes takes the keyboard's place with it.
    if ((at ? on : back) === document.activeElement) layer.focus({ preventScroll: true })
    back.hidden = !at
    on.hidden = at === items.length - 1
    showItem(stage, items[at]!, draw)
  }
  const turn = (step: 1 | -1): void => {
    if (!items[at + step]) return
    at += step
    stage.style.setProperty('--from', `${step * 48}px`)
    draw()
  }
  const remove = async (): Promise<void> => {
    const item = items[at]!
    try {
      if ((await onDelete!(item, items.indexOf(item))) === false) return
    } catch {
      return /* it stays, and so does the viewer */
    }
    items.splice(items.indexOf(item), 1)
    if (!items.length) return close()
    at = Math.min(at, items.length - 1)
    draw()
  }

  back.onclick = () => turn(-1)
  on.onclick = () => turn(1)
  layer.onkeydown = ({ key, target }) => {
    // A player moves through its film with the same keys.
    if (target instanceof HTMLVideoElement) return
    if (key === 'ArrowLeft') turn(-1)
    else if (key === 'ArrowRight') turn(1)
  }
  attachViewerDrag(layer, stage, close, distance => turn(distance > 0 ? -1 : 1))
  const toDelete = $<HTMLButtonElement>('[data-delete]', layer)
  const toGo = $('[data-goto]', layer)
  if (toDelete)
    toDelete.onclick = async () => {
      if (await uiConfirm('این عکس حذف شود؟', { danger: true })) await busyButton(toDelete, '', remove)
    }
  if (toGo) {
    toGo.onclick = () => {
      const item = items[at]!
      close()
      toMessage!(item)
    }
  }
  draw()
}

/** A sealed item is opened first; what this device has no key for says so. */
function showItem(stage: HTMLElement, item: ViewerItem, draw: () => void): void {
  const video = item.type === 'video'
  const message = item as Message
  if (!item._enc) return showMedia(stage, item.file_path, video)
  if (!item._encFile)
    return show(
      stage,
      html`
        <p class="viewer-note">🔒 روی این دستگاه باز نمی‌شود</p>
      `,
    )
  const opened = app.e2eeMediaCached(message)
  if (opened) return showMedia(stage, opened, video)
  showComing(stage, (...told) => app.e2eeMediaUrl(message, ...told), draw)
}
