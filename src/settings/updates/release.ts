// Nothing of the running build goes before the next one can open the app alone.
import { tabMemory } from '../../core/device'
import { renewPage } from '../../core/frame/nav-stack'
import { S } from '../../core/state'

const TRIED = 'update_tried'

export function takeRelease(): void {
  tabMemory.set(TRIED, S.clientBuild ?? '')
  renewPage()
}

/** A page that has reloaded for this build, and is still older, gains nothing by doing it again. */
export function triedInVain(): boolean {
  return tabMemory.get(TRIED) === (S.clientBuild ?? '')
}

/** What has come by then stays: the next try goes on from there. */
const PATIENCE_MS = 25_000
/** The older worker hands over once it has nothing to do. One that streams a film keeps the new one waiting for minutes. */
const HANDOVER_MS = 3000

/** Whether the newest release lies whole on this device, so that a reload opens it even without a network. */
export function holdsNewRelease(): Promise<boolean> {
  return Promise.race([
    fetchRelease().catch(() => false /* no network, or a release that was taken back */),
    new Promise<false>(resolve => {
      setTimeout(resolve, PATIENCE_MS, false)
    }),
  ])
}

async function fetchRelease(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration()
  // Where a browser allows no worker, the page comes from the network each time.
  if (!registration) return (await fetch('/', { cache: 'no-store' })).ok
  await registration.update()
  const worker = registration.installing ?? registration.waiting ?? registration.active
  if (!worker) return false
  await installation(worker)
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => {
      resolve(data === true)
      port1.close()
    }
    worker.postMessage({ type: 'holdsRelease' }, [port2])
  })
}

function installation(worker: ServiceWorker): Promise<void> {
  return new Promise((resolve, reject) => {
    const look = (): void => {
      if (worker.state === 'activated') resolve()
      else if (worker.state === 'installed') setTimeout(resolve, HANDOVER_MS)
      else if (worker.state === 'redundant') reject(new Error('The new release could not be installed'))
    }
    worker.onstatechange = look
    look()
  })
}
