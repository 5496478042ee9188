// The English on this device. Who reads Persian has none, so the background worker sees in it how its notices should speak.
import { isPage } from '../pure/foreign-page'
import { Phrases } from './phrases'

export const ENGLISH_CACHE = 'vesk-english'

const read = async (held?: Response): Promise<Phrases | undefined> => held && new Phrases(await held.text())

/** Perhaps still that of an older release. */
export async function heldEnglish(): Promise<Phrases | undefined> {
  try {
    if (!(await caches.has(ENGLISH_CACHE))) return undefined
    const cache = await caches.open(ENGLISH_CACHE)
    const [address] = await cache.keys()
    return await read(address && (await cache.match(address)))
  } catch {
    return undefined /* a browser that keeps nothing */
  }
}

/** This release's, from the server unless the device has it. */
export async function bringEnglish(address: string): Promise<Phrases> {
  const cache = await (async () => caches.open(ENGLISH_CACHE))().catch(() => undefined)
  const held = await read(await cache?.match(address))
  if (held) return held
  const answer = await fetch(address)
  if (!answer.ok || isPage(answer)) throw new Error(`English: ${answer.status}`)
  const words = await answer.text()
  try {
    const older = (await cache?.keys()) ?? []
    await cache?.put(address, new Response(words))
    for (const one of older) await cache?.delete(one)
  } catch {
    /* no room: the older one stays, and this one is asked for again */
  }
  return new Phrases(words)
}
