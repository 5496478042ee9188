// Two people's stories are two sides of a cube, which turns under the finger or by itself. Only transforms and the dimming change.
import type { Playing, Turn } from './playing'
import { startIdx, storyImgReady, warm } from './ahead'
import { stopBar } from './bar'
import { drawPage, newPage } from './page'
import { applyPause } from './pausing'
import { $ } from '../../core/dom'

/** The turned-away side is this dark. */
const DARKEST = 0.55
/** The end of the movement is taken as come after this time, whatever the browser says. */
const LATEST_MS = 420

const face = (degrees: number, width: number): string =>
  `translateZ(${-width / 2}px) rotateY(${degrees}deg) translateZ(${width / 2}px)`

function dim(page: HTMLElement, part: number): void {
  $('.sv-dim', page)!.style.opacity = part ? String(DARKEST * part) : ''
}

/** Draws the neighbour ahead and lets the story stand still. `gi` may lie past the ends: then nobody is there. */
export function cubeStart(viewer: Playing, way: Turn['way'], gi: number): void {
  const { page, groups } = viewer
  const width = page.offsetWidth || innerWidth
  const group = groups[gi]
  let next: Turn['next'] = null
  if (group?.stories.length) {
    next = { page: newPage(), gi, idx: startIdx(group) }
    const story = group.stories[next.idx]!
    const incoming = next.page
    viewer.page.after(incoming)
    drawPage(incoming, viewer, group, next.idx)
    incoming.inert = true
    warm(story)
    if (story.type === 'image') {
      incoming.classList.add('loading')
      void storyImgReady(story.file_path).then(good => {
        if (good) incoming.classList.remove('loading')
      })
    }
    incoming.hidden = viewer.calm
  }
  for (const side of [page, next?.page]) side?.classList.add('turning')
  viewer.turn = { way, next, width, part: 0 }
  applyPause(viewer)
  cubeApply(viewer, 0)
}

export function cubeApply({ turn, page, calm }: Playing, part: number): void {
  if (!turn) return
  turn.part = part
  if (calm) return
  const { way, next, width } = turn
  if (!next) {
    page.style.transform = `translateX(${-way * part * width}px)`
    return
  }
  page.style.transform = face(-way * 90 * part, width)
  next.page.style.transform = face(way * 90 * (1 - part), width)
  dim(page, part)
  dim(next.page, 1 - part)
}

function atRest(page: HTMLElement): void {
  page.classList.remove('turning', 'moving')
  page.style.transform = ''
  dim(page, 0)
}

/** The finger has changed its mind: the neighbour goes, at once. */
export function cubeDrop(viewer: Playing): void {
  viewer.turn?.next?.page.remove()
  viewer.turn = null
  atRest(viewer.page)
}

/** Eases to the neighbour, or back. */
export function cubeFinish(viewer: Playing, go: boolean): void {
  const { turn, page } = viewer
  if (!turn) return
  if (go && !turn.next) return viewer.close()
  for (const side of [page, turn.next?.page]) side?.classList.add('moving')
  // The movement starts from where the finger left the sides.
  page.getBoundingClientRect()
  cubeApply(viewer, go ? 1 : 0)
  const end = (): void => {
    if (viewer.turn !== turn || viewer.closed) return
    clearTimeout(latest)
    if (!go || !turn.next) {
      cubeDrop(viewer)
      return applyPause(viewer)
    }
    stopBar(viewer)
    page.remove()
    viewer.turn = null
    viewer.page = turn.next.page
    viewer.page.hidden = viewer.page.inert = false
    atRest(viewer.page)
    viewer.gi = turn.next.gi
    viewer.idx = turn.next.idx
    viewer.show()
  }
  const latest = setTimeout(end, viewer.calm ? 0 : LATEST_MS)
  page.addEventListener('transitionend', event => {
    if (event.target === page && event.propertyName === 'transform') end()
  })
}

/** On to another person by itself; past the ends of the list the viewer closes. */
export function toGroup(viewer: Playing, gi: number, way: Turn['way']): void {
  if (!viewer.groups[gi]) return viewer.close()
  if (viewer.calm || !viewer.page.dataset.sid || !viewer.groups[gi].stories.length) {
    const page = newPage()
    viewer.page.replaceWith(page)
    Object.assign(viewer, { page, gi, idx: startIdx(viewer.groups[gi]) })
    return viewer.show()
  }
  cubeStart(viewer, way, gi)
  requestAnimationFrame(() => cubeFinish(viewer, true))
}
