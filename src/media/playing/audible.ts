// What Android records is WebM, which iPhones play since iOS 17.4 only: for older ones its sound is rewritten.
import { app } from '../../core/app'
import { late } from '../../core/late'
import { isWebm } from './webm-packets'

const decoder = late(() => import('./webm-sound'))

/** The address itself where it can be heard, else that of its sound alone. `refused`: a player has tried it in vain, whatever the browser says. */
export async function audible(url: string, refused = false): Promise<string> {
  if (!refused && document.createElement('audio').canPlayType('audio/webm;codecs=opus')) return url
  const key = `sound of ${url}`
  if (!app._plainMedia.has(key)) {
    const file = new Uint8Array(await (await fetch(url)).arrayBuffer())
    if (!isWebm(file)) return url
    const { soundOf } = await decoder.load()
    app.plainMediaPut(key, await soundOf(file))
  }
  return app._plainMedia.get(key)!
}
