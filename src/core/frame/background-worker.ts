// The background worker, which keeps the app on the device and brings its next build.
import { app } from '../app'
import { tabMemory } from '../device'
import { ownScript } from '../markup'
import { NATIVE } from '../shell'

const RELOADED = 'sw_reloaded'

/** Only a built page has a worker. */
export function startBackgroundWorker(): void {
  const workers = navigator.serviceWorker
  if (!import.meta.env.PROD || !workers) return
  // On a first visit the worker takes over a page that is already as new as it gets.
  const updating = !NATIVE && !!workers.controller
  workers.register(ownScript('/sw.js')).then(registration => {
    registration.update().catch(() => { /* offline; the browser looks again by itself */ })
    if (updating) workers.addEventListener('controllerchange', takeNewBuild)
  }).catch(reason => console.warn('[worker]', reason))
}

/** Once a tab: on a flaky network two builds could otherwise take turns for ever. */
function takeNewBuild(): void {
  // Nobody is cut off in the middle of a call.
  if (app.inCall?.()) setTimeout(takeNewBuild, 2000)
  else if (!tabMemory.get(RELOADED) && tabMemory.set(RELOADED, '1')) location.reload()
}
