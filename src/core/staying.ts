import { navHere, navSame } from './frame/nav-stack'
import { beginOpening } from './opening'

/** Begin before a sheet's data is read; false afterwards means that the user went elsewhere, or tapped again. */
export function staying(key: string): () => boolean {
  const opening = beginOpening(key)
  const from = navHere()
  return () => !opening.over && navSame(navHere(), from)
}
