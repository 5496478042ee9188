// Files load when their place nears the screen.

const NEAR_PX = 350

/** Gives what watches a place: `load` runs once for it, when it comes near, or at once where that can't be watched. */
export function whenNear(load: (place: HTMLElement) => unknown, near = NEAR_PX): (place: HTMLElement) => void {
  const margin = `${near}px 0px`
  let watcher: IntersectionObserver | undefined
  return place => {
    if (!('IntersectionObserver' in globalThis)) return void load(place)
    watcher ??= new IntersectionObserver(entries => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue
        watcher!.unobserve(target)
        load(target as HTMLElement)
      }
      // The thread scrolls by itself: without the second margin its pictures would only come once they are in sight.
    }, { rootMargin: margin, scrollMargin: margin })
    watcher.observe(place)
  }
}
