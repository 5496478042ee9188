// The bar of the story on screen. It runs without the page's help, and tells when it has arrived.
import type { Playing } from './playing'
import { applyPause } from './pausing'
import { $$ } from '../../core/dom'

export function stopBar(viewer: Playing): void {
  viewer.bar?.cancel()
  viewer.bar = null
}

export function runBar(viewer: Playing, ms: number, arrived?: () => void): void {
  stopBar(viewer)
  const { token } = viewer
  const fill = $$('.sv-bars b', viewer.page)[viewer.idx]
  if (!fill) return
  const bar = (viewer.bar = fill.animate([{ transform: 'scaleX(0)' }, { transform: 'scaleX(1)' }], {
    duration: ms,
    fill: 'forwards',
  }))
  bar.onfinish = () => {
    if (viewer.bar === bar && viewer.token === token) arrived?.()
  }
  applyPause(viewer)
}
