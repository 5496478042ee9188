// The two ways in which the view moves to a message. Nothing but the list that holds it ever moves.
import { reducedMotion } from '../../core/dom'
import { playClass } from './transient'

const MARGIN = 8

function listAround(node: Element): HTMLElement | null {
  for (let up = node.parentElement; up && up !== document.body; up = up.parentElement) {
    if (up.scrollHeight > up.clientHeight && /auto|scroll/.test(getComputedStyle(up).overflowY)) return up
  }
  return null
}

export function scrollInto(node: Element, block: 'center' | 'nearest' = 'center', smooth = true): void {
  const list = listAround(node)
  if (!list) return
  const box = node.getBoundingClientRect()
  const frame = list.getBoundingClientRect()
  const above = box.top - frame.top - MARGIN
  const below = box.bottom - frame.bottom + MARGIN
  const distance =
    block === 'center' ? (box.top + box.bottom - frame.top - frame.bottom) / 2 : above < 0 ? above : Math.max(0, below)
  if (distance)
    list.scrollTo({
      top: list.scrollTop + distance,
      left: 0,
      behavior: smooth && !reducedMotion() ? 'smooth' : 'instant',
    })
}

/** False when it isn't drawn. */
export function showInMiddle(id: number): boolean {
  const row = document.getElementById(`msg-${id}`)
  if (row) scrollInto(row, 'center', false)
  return !!row
}

/** Brings a drawn message to the middle and lights it up; nothing for one that isn't drawn. */
export function gotoMsg(id: number, instant = false): void {
  const row = document.getElementById(`msg-${id}`)
  if (!row) return
  // The scrolling measures the page between the two, so the light starts afresh.
  row.classList.remove('ui-flash')
  scrollInto(row, 'center', !instant)
  playClass(row, 'ui-flash')
}
