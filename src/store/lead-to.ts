import { $ } from '../core/dom'
import { switchTab } from '../core/frame/dock'
import { S } from '../core/state'

/** After a deed that may have taken long: leads to where it shows. False, and nothing moves, for whoever is writing to somebody or fills in something else by now. */
export function leadTo(tab: string): boolean {
  const isFree = S.area !== 'chat' && !$('.sheet-overlay')
  if (isFree) switchTab(tab)
  return isFree
}
