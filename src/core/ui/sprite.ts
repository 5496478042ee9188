import { nodes } from '../markup'
import { ICON_SPRITE } from './icon-symbols'

/** Puts the drawings that `icon()` points at into the page, once. */
export function mountIcons(): void {
  if (!document.querySelector('svg.sprite')) document.body.prepend(nodes(ICON_SPRITE))
}
