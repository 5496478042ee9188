// Every button, chip and field on a story's page, and the keys.
import type { StoryElement } from '../types'
import type { Playing } from './playing'
import { applyPause, isStopped, replyFocused } from './pausing'
import { setSound } from './sound'
import { keepReplyDraft } from './reply-drafts'
import { steps } from '../steps'
import { app } from '../../core/app'
import { IS_EN } from '../../core/build'
import { $ } from '../../core/dom'
import { httpUrl, safeNum } from '../../core/safe'
import { uiConfirm } from '../../core/ui/questions'

const KEYBOARD_GOES_MS = 500
/** The focus follows a finger within this time. */
const FINGER_MS = 700

const BUTTONS: Record<string, (viewer: Playing, button: HTMLElement) => unknown> = {
  close: viewer => viewer.close(),
  pause: toggle,
  sound: viewer => setSound(viewer, !viewer.soundOn),
  who: viewer => toPerson(viewer, viewer.group().user.id),
  more: (viewer, button) => steps.storyMenu(viewer, button),
  views: viewer => steps.openSeenSheet(viewer, 'views'),
  new: viewer => {
    viewer.close()
    steps.storyAddMenu()
  },
  react: (viewer, button) => steps.react(viewer, button.dataset.emoji!, button),
}

const ELEMENTS: {
  [Kind in StoryElement['t']]?: (
    viewer: Playing,
    element: Extract<StoryElement, { t: Kind }>,
    at: number,
    tapped: Element,
  ) => unknown
} = {
  mention: (viewer, { uid }) => safeNum(uid, 0, 1) && toPerson(viewer, uid),
  link: (viewer, { url }) => openLink(viewer, url),
  poll: (viewer, _, at, tapped) => {
    const choice = tapped.closest<HTMLElement>('.sp-o')?.dataset.choice
    if (choice) return steps.vote(viewer, at, choice === '0' ? 0 : 1)
  },
  question: (viewer, _, at) => (viewer.own() ? steps.openSeenSheet(viewer, 'answers') : steps.askSheet(viewer, at)),
}

function hold(viewer: Playing, on: boolean): void {
  viewer.userPaused = on
  applyPause(viewer)
}

function toggle(viewer: Playing): void {
  const goesOn = isStopped(viewer)
  viewer.wrote = false
  viewer.led = false
  hold(viewer, !goesOn)
}

function toPerson(viewer: Playing, id: number): void {
  viewer.close()
  void app.openUserProfile(id)
}

async function openLink(viewer: Playing, given: unknown): Promise<void> {
  const url = httpUrl(given)
  if (!url) return
  hold(viewer, true)
  if (await uiConfirm(`باز شود؟\n\u2066${url}\u2069`, { ok: 'باز کن', danger: false })) open(url, '_blank', 'noopener')
  hold(viewer, false)
}

export function wireControls(viewer: Playing): void {
  const { root } = viewer
  root.addEventListener('click', ({ target }) => {
    const tapped = target as Element
    // A page that a turn brings in or takes away hears nothing.
    if (viewer.closed || viewer.turn || !viewer.page.contains(tapped)) return
    const button = tapped.closest<HTMLElement>('[data-do]')
    if (button) return void BUTTONS[button.dataset.do!]!(viewer, button)
    const at = Number(tapped.closest<HTMLElement>('[data-el]')?.dataset.el ?? -1)
    const element = viewer.story().elements?.[at]
    if (element) void ELEMENTS[element.t]?.(viewer, element as never, at, tapped)
  })
  root.addEventListener('input', ({ target }) => {
    if ((target as Element).id !== 'svReply') return
    keepReplyDraft(viewer.story().id, (target as HTMLInputElement).value)
    viewer.wrote = true
    // At once: a button that changes its face under the finger is never tapped.
    applyPause(viewer)
  })
  root.addEventListener('submit', event => {
    event.preventDefault()
    if (viewer.page.contains(event.target as Node)) void steps.sendReply(viewer)
  })
  const focusMoved = (): void => {
    const writes = replyFocused(viewer) || !!document.activeElement?.matches('.sv-ask textarea')
    // The phone's keyboard takes half of the window: the story keeps its size until that has gone.
    if (!writes)
      setTimeout(() => {
        if (!root.matches('.writing')) root.style.removeProperty('--w')
      }, KEYBOARD_GOES_MS)
    else if (!root.matches('.writing'))
      root.style.setProperty('--w', `${$('.story-frame', viewer.page)!.offsetWidth}px`)
    root.classList.toggle('writing', writes)
    applyPause(viewer)
  }
  let pressedAt = -Infinity
  root.addEventListener('focusin', ({ relatedTarget }) => {
    // A menu that closes gives the focus back from outside.
    if (performance.now() - pressedAt > FINGER_MS && root.contains(relatedTarget as Node | null)) viewer.led = true
    focusMoved()
  })
  root.addEventListener('focusout', () => setTimeout(focusMoved, 60))
  root.addEventListener('keydown', event => onKey(viewer, event))
  for (const press of ['pointerdown', 'pointerup'])
    root.addEventListener(press, () => {
      // Not the event's own time: a busy phone hears of a finger late.
      pressedAt = performance.now()
      viewer.led = false
    })
}

/** Keys reach it only while the focus is in the viewer: menus and sheets over it keep theirs. Escape closes the uppermost layer, as everywhere. */
function onKey(viewer: Playing, event: KeyboardEvent): void {
  const at = event.target as Element
  if (at.closest('input, textarea, .sv-seen, .sv-ask') || viewer.turn) return
  if (event.key === (IS_EN ? 'ArrowRight' : 'ArrowLeft')) viewer.step(1)
  else if (event.key === (IS_EN ? 'ArrowLeft' : 'ArrowRight')) viewer.step(-1)
  else if (event.key === ' ' && !at.closest('button, [role="button"]')) {
    event.preventDefault()
    toggle(viewer)
  } else if (event.key === 'Enter' && at.matches('.se-q')) (at as HTMLElement).click()
}

/** Back and Escape: first what lies over the story, then the reply that is being written, then the viewer. */
export function stepBack(viewer: Playing): void {
  const card = $<HTMLElement & { _shut?: () => void }>('.sv-ask, .sv-seen', viewer.root)
  if (card?._shut) card._shut()
  else if (replyFocused(viewer)) viewer.root.focus({ preventScroll: true })
  else viewer.close()
}
