// What is in the panel under the composer: a page each for emoji, stickers and animated pictures, and the bar to change them.
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { deviceMemory } from '../../core/device'
import { $, $$ } from '../../core/dom'
import { html, nodes } from '../../core/markup'
import { I, icon } from '../../core/ui/icons'
import { backspace, drawEmoji } from './emoji-page'
import { loadGifs } from './gif-page'
import { loadStickers } from './sticker-page'
import './picks.css'

const PAGES = { emoji: 'ایموجی', stickers: 'استیکر', gifs: 'گیف' }
type Page = keyof typeof PAGES
const MODE = 'picker_mode'
/** Held down, the delete button first waits, then goes on deleting. */
const HOLD_MS = 420
const AGAIN_MS = 70

/** Each opening shows what is new among the stickers and animated pictures. */
export function openPanel(panel: HTMLElement, field: HTMLTextAreaElement, chat: Chat): void {
  if (!$('.em-bar', panel)) build(panel, field, chat)
  // A secret chat takes words only.
  setMode(panel, chat, app.isSecretChat(chat) ? 'emoji' : deviceMemory.get(MODE))
}

function build(panel: HTMLElement, field: HTMLTextAreaElement, chat: Chat): void {
  const names = app.isSecretChat(chat) ? [] : Object.entries(PAGES)
  panel.replaceChildren(
    nodes(html`
      ${Object.keys(PAGES).map(
        page => html`
          <div class="em-page" data-page="${page}" hidden></div>
        `,
      )}
      <div class="em-bar">
        <button class="icon-button" data-search aria-label="جستجوی ایموجی">${I.search}</button>
        ${
          names.length > 0 &&
          html`
            <div class="segment" role="tablist">
              ${names.map(
                ([page, name]) => html`
                  <button role="tab" data-mode="${page}">${name}</button>
                `,
              )}
            </div>
          `
        }
        <button class="icon-button" data-delete aria-label="پاک کردن">${icon('delete')}</button>
      </div>
    `),
  )
  const emoji = $('[data-page="emoji"]', panel)!
  drawEmoji(emoji, field)
  for (const tab of $$('[data-mode]', panel)) {
    tab.onclick = () => {
      deviceMemory.set(MODE, tab.dataset.mode!)
      setMode(panel, chat, tab.dataset.mode)
    }
  }
  $('[data-search]', panel)!.onclick = () => {
    setMode(panel, chat, 'emoji')
    $('input', emoji)!.focus()
  }
  wireDeleting($('[data-delete]', panel)!, () => backspace(field))
  // At a desk it lies over the thread: whoever clicks there wants to see it.
  $('#messages')?.addEventListener('pointerdown', () => {
    if (getComputedStyle(panel).position === 'absolute') app._composer?.closePicker()
  })
}

function setMode(panel: HTMLElement, chat: Chat, wanted?: string | null): void {
  const mode = (wanted && Object.hasOwn(PAGES, wanted) ? wanted : 'emoji') as Page
  for (const page of $$('[data-page]', panel)) page.hidden = page.dataset.page !== mode
  for (const tab of $$('[data-mode]', panel)) tab.setAttribute('aria-selected', String(tab.dataset.mode === mode))
  const page = $(`[data-page="${mode}"]`, panel)!
  if (mode === 'stickers') void loadStickers(page, chat)
  else if (mode === 'gifs') void loadGifs(page, chat)
}

function wireDeleting(button: HTMLElement, work: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = (): void => clearTimeout(timer)
  const goOn = (): void => {
    // The panel may have closed under the finger.
    if (!button.offsetParent) return
    work()
    timer = setTimeout(goOn, AGAIN_MS)
  }
  button.onpointerdown = () => {
    stop()
    work()
    timer = setTimeout(goOn, HOLD_MS)
  }
  for (const end of ['pointerup', 'pointerleave', 'pointercancel']) button.addEventListener(end, stop)
  button.oncontextmenu = event => event.preventDefault()
  // A keyboard presses without a pointer.
  button.onclick = ({ detail }) => {
    if (!detail) work()
  }
}
