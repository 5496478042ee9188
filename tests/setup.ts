import 'fake-indexeddb/auto'
import { afterEach, vi } from 'vitest'
import { app } from '../src/core/app'
import { putOff } from '../src/core/soon'
import { playOthers } from './helpers/others'

// What is waited for takes longer on a busy machine; a wait ends as soon as it has come.
const { waitFor } = vi
vi.waitFor = (look, how) => waitFor(look, { ...(typeof how === 'object' && how), timeout: 30_000 })

if (globalThis.document) {
  // The page's root element stands in index.html, which unit tests don't load.
  document.body.append(Object.assign(document.createElement('div'), { id: 'app' }))
  endTimersWithTest()
  playOthers(app)
}

/** What the app has put off ends with the test that had it do so: it would take the answers of a later one. */
function endTimersWithTest(): void {
  const timers: NodeJS.Timeout[] = []
  for (const name of ['setTimeout', 'setInterval'] as const) {
    const start = globalThis[name] as (...given: unknown[]) => NodeJS.Timeout
    const noted = (...given: unknown[]): NodeJS.Timeout => {
      const timer = start(...given)
      timers.push(timer)
      return timer
    }
    Object.assign(globalThis, { [name]: noted })
  }
  afterEach(() => {
    timers.splice(0).forEach(timer => clearTimeout(timer))
    putOff.clear()
  })
}
