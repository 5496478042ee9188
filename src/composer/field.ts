// The row to write in: a field that grows with its words, and the round button beside it.
import type { Chat } from '../chats/types'
import { $ } from '../core/dom'
import { nodes, type Markup } from '../core/markup'
import { S } from '../core/state'
import { I } from '../core/ui/icons'

const TALLEST_PX = 120

/** The composer of the chat on screen. */
export interface Composer {
  chat: Chat
  /** Where its draft is stored. */
  draftKey: string
  field: HTMLTextAreaElement
  button: HTMLButtonElement
}

let latest: Composer | undefined

export function showComposer(composer: Composer): void { latest = composer }

/** None while no chat is open or the user can't write there. */
export function composerOf(chatId: number | undefined = S.activeChat?.id): Composer | undefined {
  return latest?.field.isConnected && S.activeChat?.id === latest.chat.id && latest.chat.id === chatId ? latest : undefined
}

/** As if the user had typed it: the draft, the button and the typing signal follow. */
export function write(field: HTMLTextAreaElement, words: string): void {
  field.value = words
  changed(field)
}

export function changed(field: HTMLTextAreaElement): void { field.dispatchEvent(new Event('input', { bubbles: true })) }

/** Fits the row to what the field holds now. */
export function redraw({ field, button }: Composer): void {
  fit(field)
  drawButton(button, !!field.value.trim())
}

function fit(field: HTMLTextAreaElement): void {
  field.style.height = 'auto'
  const needed = field.scrollHeight + field.offsetHeight - field.clientHeight
  const height = Math.min(TALLEST_PX, needed)
  field.style.height = `${height}px`
  field.style.overflowY = needed > height + 1 ? 'auto' : 'hidden'
}

type Mode = 'edit' | 'send'
const MODES: Record<Mode, { icon: Markup; label: string }> = {
  edit: { icon: I.check, label: 'ذخیرهٔ ویرایش' },
  send: { icon: I.send, label: 'ارسال' },
}

function drawButton(button: HTMLButtonElement, hasWords: boolean): void {
  const mode: Mode = S.editMsg ? 'edit' : 'send'
  $('#composerWrap')?.classList.toggle('editing', mode === 'edit')
  // Not disabled: a disabled button would let a tap take the focus, and the keyboard, from the field.
  button.setAttribute('aria-disabled', String(mode === 'send' && !hasWords))
  if (button.dataset.mode === mode) return
  button.classList.toggle('swapped', !!button.dataset.mode)
  button.dataset.mode = mode
  button.setAttribute('aria-label', MODES[mode].label)
  button.replaceChildren(nodes(MODES[mode].icon))
}
