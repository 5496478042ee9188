// What lies over the screen, and how Back and Escape close it: one layer a press, the uppermost first.
import { announcedAs, PLACES, type Layer } from '../announce'
import { appRoot } from '../dom'
import { pageAway } from './presence'

/** An element may have its own way out: answering no, leaving its edit mode, asking before it discards. */
interface Overlay extends HTMLElement {
  _no?(): void
  _back?(): void
  _close?(): void
}

/** Layers lie beside the app's root: a long thread within it isn't searched for them with each message that it gets. */
const layersLike = (selector: string): Overlay[] =>
  ([...document.body.children] as Overlay[]).filter(one => one !== appRoot && one.matches(selector))

/** A layer that is an element of this kind: the uppermost is meant, and one that is fading away already is gone. */
export function overlay(selector: string): Required<Pick<Layer, 'isOpen' | 'close'>> {
  const uppermost = (): Overlay | undefined =>
    layersLike(selector)
      .filter(one => !one.classList.contains('leaving'))
      .at(-1)
  return {
    isOpen: () => !!uppermost(),
    close: () => {
      const layer = uppermost()
      if (!layer) return false
      if (layer._no) layer._no()
      else if (layer._back) layer._back()
      else if (layer._close) layer._close()
      else layer.remove()
      return true
    },
  }
}

const CORE_LAYERS: readonly Layer[] = [
  { place: 'question', ...overlay('.ui-confirm'), reach: 'gate' },
  { place: 'cover', ...overlay('.onboard-overlay') },
  // A menu that a sheet has opened lies above it.
  { place: 'sheet', ...overlay('.sheet-overlay ~ #ctxOverlay') },
  { place: 'sheet', ...overlay('.sheet-overlay') },
  { place: 'menu', ...overlay('#ctxOverlay') },
  { place: 'work', ...overlay('.notif-ask') },
]

/** What covers the whole screen: whatever is open behind it is out of reach. */
export function screenCovered(): 'lock' | 'gate' | false {
  if (layersLike('#lockScreen').length) return 'lock'
  // A call hides the update prompt.
  const prompt = document.documentElement.classList.contains('call-up') ? '' : ', .upd-modal'
  return layersLike(`.gate-ov, .boot-fail${prompt}`).length > 0 && 'gate'
}

const allLayers = (): Layer[] => [...announcedAs('layers').flat(), ...CORE_LAYERS]

/** Of a sheet, a menu or a question one sees what lies behind. */
const FILLS_SCREEN: readonly Layer['place'][] = ['call', 'cover', 'viewer', 'page']

/** Nobody can see what lies at this place: the page is hidden, or something that fills the screen lies above. */
export function outOfSight(place: Layer['place']): boolean {
  const above = PLACES.slice(0, PLACES.indexOf(place)).filter(one => FILLS_SCREEN.includes(one))
  return (
    document.hidden || !!screenCovered() || allLayers().some(layer => above.includes(layer.place) && layer.isOpen?.())
  )
}

/** Somebody has the open chat before their eyes. A window that is merely visible may be behind the one that is used. */
export function chatSeen(): boolean {
  return !pageAway() && !outOfSight('chat')
}

/** Closes what lies over the pages; a call goes on in its bar. */
export function closeOverPages(): void {
  for (const layer of allLayers()) if (['call', 'sheet', 'menu', 'viewer'].includes(layer.place)) layer.close()
}

/** True when something was closed. */
export function closeTopLayer(): boolean {
  const cover = screenCovered()
  const reached = allLayers().filter(
    ({ reach }) => !cover || reach === 'lock' || (cover === 'gate' && reach === 'gate'),
  )
  return PLACES.some(place => reached.some(layer => layer.place === place && layer.close()))
}
