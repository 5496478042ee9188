// Keeps the drawn thread in step with one message that changed or went, without drawing the thread again.
import type { Message } from './types'
import { app } from '../core/app'
import { $, $$, reducedMotion } from '../core/dom'
import { element } from '../core/markup'
import { S } from '../core/state'
import { nextBlock } from './place'
import { bindRow } from './rows/bind'
import { messageRow } from './rows/row'
import { albumJoins, neighboursOf, runPlace, setRunPlace, type Tile } from './rows/runs'
import { syncStampPad } from './rows/stamp'

const FOLD_MS = 240
const TILES: readonly Tile[] = ['full', 'half', 'third']

const rowOf = (id: number): HTMLElement | null => document.getElementById(`msg-${id}`)

/** Whoever walks through a message by keyboard is still there after it was drawn again. */
export function keepFocus(draw: () => void): void {
  const focused = document.activeElement
  const id = focused?.closest('[id^="msg-"]')?.id
  const alike = (): Element[] =>
    id ? $$(focused!.localName, document.getElementById(id)!).filter(one => one.className === focused!.className) : []
  const place = alike().indexOf(focused!)
  draw()
  if (place >= 0 && document.activeElement === document.body && document.getElementById(id!))
    (alike()[place] as HTMLElement | undefined)?.focus({ preventScroll: true })
}

/** Draws one message again, in place. */
export function rerenderMsg(message: Message): void {
  const old = rowOf(message.id)
  if (!old || !S.activeChat || (message.chat_id && message.chat_id !== S.activeChat.id)) return
  const at = S.messages.indexOf(message)
  const neighbours = at < 0 ? {} : neighboursOf(S.messages, at)
  const inAlbum = !!old.closest('.album')
  if (inAlbum !== (albumJoins(neighbours.above, message) || albumJoins(message, neighbours.below)))
    return app.renderMessages({ hold: true })

  const row = element(
    messageRow(
      message,
      neighbours,
      TILES.find(tile => old.classList.contains(tile)),
    ),
  )
  if (S.selected?.has(message.id)) row.classList.add('selected')
  const tick = $('.stamp .tick', row)
  if (tick && tick.className !== $('.stamp .tick', old)?.className) tick.classList.add('pop')
  if (playing(old, message.id)) return patchAround(old, row)
  keepFocus(() => {
    keepLoadedMedia(old, row)
    bindRow(row, message)
    old.replaceWith(row)
  })
}

/** Only notes are players: a film that stands for a picture moves by itself, also in a quote. */
function playing(row: HTMLElement, id: number): boolean {
  return (
    (S._npId === id && S._npAudio?.paused === false) ||
    $$<HTMLMediaElement>('audio, .vnote > video', row).some(({ paused }) => !paused)
  )
}

/** Everything but the player takes the new look, so that it goes on playing. */
function patchAround(old: HTMLElement, row: HTMLElement): void {
  old.className = row.className
  const bubble = $('.bubble', old)!
  const fresh = $('.bubble', row)!
  bubble.className = fresh.className
  const stamp = $('.bubble > .stamp', old)!
  stamp.replaceWith($('.bubble > .stamp', row)!)
  $('.reactions', old)?.remove()
  const reactions = $('.reactions', row)
  if (reactions) $('.bubble > .stamp', old)!.before(reactions)
  syncStampPad(old)
}

/** A picture that is on the screen already isn't loaded again. */
function keepLoadedMedia(old: HTMLElement, row: HTMLElement): void {
  const loaded = $('.media.hy-done', old)
  const fresh = $('.media', row)
  if (loaded && fresh && loaded.dataset.src === fresh.dataset.src && loaded.dataset.media === fresh.dataset.media)
    fresh.replaceWith(loaded)
}

/** Takes a message out of the thread and folds its row away. */
export function removeMsgNode(id: number): void {
  const at = S.messages.findIndex(message => message.id === id)
  if (at < 0) return
  S.messages.splice(at, 1)
  app.e2eeMediaForget(id)
  const row = rowOf(id)
  if (row?.closest('.album') || !S.messages.length) return app.renderMessages({ hold: true })
  if (row) foldAway(row)

  const below = S.messages[at]
  const above = S.messages[at - 1]
  if (below) rerenderMsg(below)
  if (above) setRunPlace(rowOf(above.id), runPlace(above, neighboursOf(S.messages, at - 1)))
}

function foldAway(row: HTMLElement): void {
  const gone = (): void => {
    const line = row.previousElementSibling
    const next = nextBlock(row)
    row.remove()
    if (line?.matches('.day-line') && (!next || next.matches('.day-line'))) line.remove()
  }
  if (!row.offsetHeight || reducedMotion()) return gone()
  // Nothing finds it any more while it goes.
  row.removeAttribute('id')
  row.classList.add('leaving')
  row.animate(
    [
      { height: `${row.offsetHeight}px`, opacity: 1 },
      { height: 0, opacity: 0 },
    ],
    { duration: FOLD_MS, easing: 'ease' },
  )
  setTimeout(gone, FOLD_MS)
}
