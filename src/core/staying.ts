import { $ } from './dom'
import { navHere, navSame } from './frame/nav-stack'
import { beginOpening } from './opening'

/** Begin before a sheet's data is read; false afterwards means that the user went elsewhere, tapped again, or fills in another sheet by now. */
export function staying(key: string): () => boolean {
  const opening = beginOpening(key)
  const from = navHere()
  const before = $('.sheet-overlay')
  return () => !opening.over && navSame(navHere(), from) && ($('.sheet-overlay') ?? before) === before
}
