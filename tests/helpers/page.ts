// The page of unit tests: a played one, which each test file gets anew without a new process. That saves two thirds of the processor time.
import { EventTarget } from 'happy-dom'
import { builtinEnvironments, type Environment } from 'vitest/runtime'

/** What browsers have as Node.js has it, and the played page lacks or plays otherwise. */
const REAL = [
  'BroadcastChannel',
  'CompressionStream',
  'CryptoKey',
  'DecompressionStream',
  'MessageChannel',
  'TextDecoderStream',
  'TextEncoderStream',
  'TransformStream',
  'WritableStream',
  'atob',
  'btoa',
] as const
const { setupVM } = builtinEnvironments['happy-dom']
let page = globalThis

// Where a test plays the page's clock, its events go by that one too.
const { dispatchEvent } = EventTarget.prototype
EventTarget.prototype.dispatchEvent = function (event) {
  if (page.performance !== performance && !Object.hasOwn(event, 'timeStamp'))
    Object.defineProperty(event, 'timeStamp', { value: page.performance.now() })
  return dispatchEvent.call(this, event)
}

const environment: Environment = {
  ...builtinEnvironments['happy-dom'],
  name: 'page',
  async setupVM(options) {
    const played = await setupVM!(options)
    page = played.getVmContext() as typeof globalThis
    for (const name of REAL) Object.assign(page, { [name]: globalThis[name] })
    return played
  },
}
export default environment
