/** How many milliseconds the page may stand still: nobody feels so few. */
const SLICE = 50

/** Lets the page draw and answer taps. A timer would be slowed down to a second while the page is hidden. */
function pageTurn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/**
 * Works through a long list side by side, and answers in its order.
 * Browsers do small cryptography at once instead of beside the page, so hundreds of messages in a row would freeze it.
 */
export async function inBatches<T, R>(items: readonly T[], work: (item: T) => Promise<R>): Promise<R[]> {
  const results: R[] = []
  let turnEnds = performance.now() + SLICE
  while (results.length < items.length) {
    if (performance.now() > turnEnds) {
      await pageTurn()
      turnEnds = performance.now() + SLICE
    }
    results.push(...(await Promise.all(items.slice(results.length, results.length + 16).map(work))))
  }
  return results
}
