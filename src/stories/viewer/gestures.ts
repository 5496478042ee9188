// What a finger does on the story itself: tapping steps, holding pauses, pulling down closes, up answers, and sideways turns to other people.
import type { Playing } from './playing'
import { applyPause, replyFocused } from './pausing'
import { cubeApply, cubeDrop, cubeFinish, cubeStart } from './turn'
import { steps } from '../steps'
import { $ } from '../../core/dom'

const HELD_MS = 230
const DECIDES_PX = 10
const BACK_PX = 6
/** A turn goes through past this part, or past the smaller one when the finger is quick, in pixels a millisecond. */
const FAR = 0.3
const FLICK = 0.06
const FLICK_SPEED = 0.45
const PAST_THE_END_PX = 90
const DOWN_PX = 120
const QUICK_DOWN_PX = 50
const DOWN_SPEED = 0.55
const UP_PX = -60
/** Left of this part of the window a tap goes back. */
const BACK_PART = 0.33
const SECOND_TAP_MS = 200
const SPRING_MS = 420
const LEAVE_MS = 240

interface Press {
  id: number
  x: number
  y: number
  at: number
  mode: '' | 'sideways' | 'upright'
  /** This press doesn't step to another story: it is for a poll or the like, or only ends the writing of a reply. */
  idle: boolean
}

export function wireGestures(viewer: Playing, stage: HTMLElement): void {
  let press: Press | null = null
  let holding: ReturnType<typeof setTimeout> | undefined, tapped: ReturnType<typeof setTimeout> | undefined

  stage.onpointerdown = event => {
    const on = event.target as Element
    const element = on.closest('.se')
    if (press || viewer.turn || viewer.closed || event.button > 0 || (!element && on.closest('button, input'))) return
    const { pointerId: id, clientX: x, clientY: y } = event
    press = { id, x, y, at: performance.now(), mode: '', idle: !!element || replyFocused(viewer) }
    // A poll's tap stays its own; only a drag that begins on it is for the story.
    if (element) return
    stage.setPointerCapture(id)
    holding = setTimeout(() => {
      viewer.held = true
      applyPause(viewer)
    }, HELD_MS)
  }

  // With a mouse the picture itself would be dragged away.
  stage.ondragstart = event => event.preventDefault()

  stage.onpointermove = event => {
    if (event.pointerId !== press?.id) return
    const dx = event.clientX - press.x
    const dy = event.clientY - press.y
    if (!press.mode) {
      if (Math.abs(dx) < DECIDES_PX && Math.abs(dy) < DECIDES_PX) return
      clearTimeout(holding)
      // The story has ended under the finger and turns by itself: a second turn would leave that page lying over everything.
      if (viewer.turn) {
        press = null
        viewer.held = false
        return
      }
      stage.setPointerCapture(press.id)
      press.mode = Math.abs(dx) > Math.abs(dy) ? 'sideways' : 'upright'
      if (press.mode === 'sideways') {
        viewer.held = false
        turnTowards(viewer, dx)
      } else {
        viewer.dragging = true
        applyPause(viewer)
      }
    }
    if (press.mode === 'upright') return pull(viewer, dy)
    if (viewer.turn && viewer.turn.way !== (dx < 0 ? 1 : -1) && Math.abs(dx) > BACK_PX) {
      cubeDrop(viewer)
      turnTowards(viewer, dx)
    }
    const { turn } = viewer
    if (turn)
      cubeApply(
        viewer,
        turn.next ? Math.min(1, Math.abs(dx) / turn.width) : Math.min(0.25, (0.3 * Math.abs(dx)) / turn.width),
      )
  }

  const end = (event: PointerEvent, cancelled: boolean): void => {
    if (event.pointerId !== press?.id) return
    clearTimeout(holding)
    const { x, y, at, mode, idle } = press
    const dx = event.clientX - x
    const dy = event.clientY - y
    const ms = Math.max(1, performance.now() - at)
    press = null
    const { held, turn } = viewer
    viewer.held = false
    if (viewer.closed) return
    if (mode === 'sideways') {
      const far = turn?.next
        ? turn.part > FAR || (turn.part > FLICK && Math.abs(dx) / ms > FLICK_SPEED)
        : Math.abs(dx) > PAST_THE_END_PX
      cubeFinish(viewer, !cancelled && far)
    } else if (mode === 'upright') endPull(viewer, cancelled ? 0 : dy, dy / ms)
    else if (!held && !cancelled && !idle) tap(event.clientX)
    applyPause(viewer)
  }
  stage.onpointerup = event => end(event, false)
  stage.onpointercancel = event => end(event, true)

  /** On somebody else's story a second tap may follow, which likes it. */
  const tap = (x: number): void => {
    const { token } = viewer
    const step = (): void => {
      tapped = undefined
      // Meanwhile the story may have ended by itself.
      if (viewer.token === token && !viewer.turn) viewer.step(x < BACK_PART * innerWidth ? -1 : 1)
    }
    if (viewer.own()) return step()
    if (!tapped) {
      tapped = setTimeout(step, SECOND_TAP_MS)
      return
    }
    clearTimeout(tapped)
    tapped = undefined
    void steps.react(viewer, '❤️')
  }
}

function turnTowards(viewer: Playing, dx: number): void {
  const way = dx < 0 ? 1 : -1
  let gi = viewer.gi + way
  // Somebody whose stories are gone meanwhile is passed over.
  while (viewer.groups[gi] && !viewer.groups[gi]!.stories.length) gi += way
  cubeStart(viewer, way, gi)
}

/** The story follows the finger, down more than up, and the screen behind it shows through. */
function pull({ page, root }: Playing, dy: number): void {
  const down = Math.max(0, dy)
  root.classList.add('pulled')
  page.style.transform = `translateY(${dy > 0 ? dy : dy / 4}px) scale(${1 - Math.min(0.18, down / 1800)})`
  root.style.setProperty('--veiled', Math.max(0.15, 1 - down / 520).toFixed(3))
}

function endPull(viewer: Playing, dy: number, speed: number): void {
  const { page, root } = viewer
  viewer.dragging = false
  root.classList.remove('pulled')
  if (dy > DOWN_PX || (dy > QUICK_DOWN_PX && speed > DOWN_SPEED)) {
    page.style.transition = `transform ${LEAVE_MS}ms ease-in`
    page.style.transform = `translateY(${innerHeight * 0.7}px) scale(.82)`
    root.style.setProperty('--veiled', '0')
    return viewer.close()
  }
  root.style.removeProperty('--veiled')
  page.style.transition = `transform ${SPRING_MS}ms cubic-bezier(.3, 1.4, .5, 1)`
  page.style.transform = ''
  setTimeout(() => {
    page.style.transition = ''
  }, SPRING_MS)
  if (dy >= UP_PX) return
  if (viewer.own()) void steps.openSeenSheet(viewer, 'views')
  else $('#svReply', page)?.focus()
}
