// What lies over the screen, and how Back and Escape close it: one layer a press, the uppermost first.
import { announcedAs, PLACES, type Layer } from '../announce'
import { $, $$ } from '../dom'

/** An element may have its own way out: answering no, leaving its edit mode, asking before it discards. */
interface Overlay extends HTMLElement {
  _no?(): void
  _back?(): void
  _close?(): void
}

/** Closes the uppermost element of this kind. One that is fading away already is gone. */
export const overlay = (selector: string) => (): boolean => {
  const layer = $$<Overlay>(selector)
    .filter(one => !one.classList.contains('leaving'))
    .at(-1)
  if (!layer) return false
  if (layer._no) layer._no()
  else if (layer._back) layer._back()
  else if (layer._close) layer._close()
  else layer.remove()
  return true
}

const CORE_LAYERS: readonly Layer[] = [
  { place: 'question', close: overlay('.ui-confirm'), reach: 'gate' },
  { place: 'cover', close: overlay('.onboard-overlay') },
  // A menu that a sheet has opened lies above it.
  { place: 'sheet', close: overlay('.sheet-overlay ~ #ctxOverlay') },
  { place: 'sheet', close: overlay('.sheet-overlay') },
  { place: 'menu', close: overlay('#ctxOverlay') },
  { place: 'work', close: overlay('.notif-ask') },
]

/** What covers the whole screen: whatever is open behind it is out of reach. */
export function screenCovered(): 'lock' | 'gate' | false {
  if ($('#lockScreen')) return 'lock'
  // A call hides the update prompt.
  return !!$('.gate-ov, :root:not(.call-up) .upd-modal, .boot-fail, #maintScreen') && 'gate'
}

const allLayers = (): Layer[] => [...announcedAs('layers').flat(), ...CORE_LAYERS]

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
