import 'fake-indexeddb/auto'
import { afterAll } from 'vitest'
import { app } from '../src/core/app'
import { playOthers } from './helpers/others'

if (globalThis.document) {
  // The page's root element stands in index.html, which unit tests don't load.
  document.body.append(Object.assign(document.createElement('div'), { id: 'app' }))
  endTimersWithPage()
  playOthers(app)
}

/** What the app has put off must not run after its page is gone: it would fail some later test file. */
function endTimersWithPage(): void {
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
  afterAll(() => timers.forEach(timer => clearTimeout(timer)))
}
