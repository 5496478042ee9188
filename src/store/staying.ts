import { navHere, navSame } from '../core/frame/nav-stack'
import { beginOpening } from '../core/opening'

/** Begin before a sheet's data is read; false afterwards means that the user went elsewhere, or tapped again. */
export function staying(key: string): () => boolean {
  const opening = beginOpening(key)
  const from = navHere()
  return () => !opening.over && navSame(navHere(), from)
}
