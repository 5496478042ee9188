import type { Message } from '../types'
import { once } from '../../core/once'
import { appRoot } from '../../core/dom'
import { S } from '../../core/state'
import { ACTIVE_PARTS, messageOf, openMenu, openReactors, quickReact } from './press'
import { wireTaps } from './taps'
import { justPressed, wireTouch } from './touch'

/** Wires the thread's element, once, for everything that a finger, a mouse or a key can do to its rows. */
export function wireGestures(thread: HTMLElement): void {
  wireTaps(thread)
  wireTouch(thread)
  wireMouse(thread)
  once('frame-guard', guardFrame)
}

function wireMouse(thread: HTMLElement): void {
  thread.addEventListener('contextmenu', event => {
    if (justPressed()) return event.preventDefault()
    const target = event.target as Element
    const message = messageOf(target.closest<HTMLElement>('.msg'))
    if (!message) return
    if (
      openReactors(message, target.closest<HTMLElement>('[data-rx]')) ||
      openMenu(message, { x: event.clientX, y: event.clientY })
    )
      event.preventDefault()
  })
  // A double tap on the chat's row in the list opens the chat, and its second half falls on a message.
  let clicks: [first?: Message, second?: Message] = []
  thread.addEventListener(
    'click',
    ({ target }) => {
      clicks = [clicks[1], messageOf((target as Element).closest<HTMLElement>('.msg'))]
    },
    true,
  )
  thread.addEventListener('dblclick', ({ target }) => {
    const part = target as Element
    const message = messageOf(part.closest<HTMLElement>('.msg'))
    if (!message || clicks[0] !== message || message.id <= 0 || S.selectMode || part.closest(ACTIVE_PARTS)) return
    quickReact(message.id)
    getSelection()?.removeAllRanges()
  })
}

/** Nothing in the frame scrolls sideways, but a browser that looks for the caret or a match may push it there. */
function guardFrame(): void {
  document.addEventListener(
    'scroll',
    ({ target }) => {
      const box = target === document ? document.scrollingElement : (target as Element)
      if (!box?.matches('html, #app, .side, #chatView, #messages')) return
      if (box.scrollLeft) box.scrollLeft = 0
      if (box === appRoot && box.scrollTop) box.scrollTop = 0
    },
    { capture: true, passive: true },
  )
}
