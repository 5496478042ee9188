// Files load when their place nears the screen.
import { $$ } from '../../core/dom'

const NEAR_PX = 350

/** Gives what watches a place: `load` runs once for it, when it comes near, or at once where that can't be watched. */
export function whenNear(load: (place: HTMLElement) => unknown, near = NEAR_PX): (place: HTMLElement) => void {
  const margin = `${near}px 0px`
  let watcher: IntersectionObserver | undefined
  return place => {
    if (!('IntersectionObserver' in globalThis)) return void load(place)
    watcher ??= new IntersectionObserver(
      entries => {
        for (const { isIntersecting, target } of entries) {
          if (!isIntersecting) continue
          watcher!.unobserve(target)
          watchers.delete(target)
          load(target as HTMLElement)
        }
        // The thread scrolls by itself: without the second margin its pictures would only come once they are in sight.
      },
      { rootMargin: margin, scrollMargin: margin },
    )
    watcher.observe(place)
    watchers.set(place, watcher)
  }
}

/** `leave` runs once the place is far from the screen again, or gone with its chat. */
export function onceFar(place: HTMLElement, leave: () => void): void {
  if (!('IntersectionObserver' in globalThis)) return
  const margin = `${2 * NEAR_PX}px 0px`
  const watcher = new IntersectionObserver(
    entries => {
      if (entries.at(-1)!.isIntersecting) return
      watcher.disconnect()
      leave()
    },
    { rootMargin: margin, scrollMargin: margin },
  )
  watcher.observe(place)
}

/** By place that is still empty. */
const watchers = new WeakMap<Element, IntersectionObserver>()

// Far up in a long thread the browser skips the rows, and goes on with them before they come near.
// Meanwhile nobody watches their places: each one that is watched costs every frame.
document.addEventListener('contentvisibilityautostatechange', event => {
  const { skipped } = event as ContentVisibilityAutoStateChangeEvent
  for (const place of $$('*', event.target as Element)) {
    const watcher = watchers.get(place)
    if (skipped) watcher?.unobserve(place)
    else watcher?.observe(place)
  }
})
