// The story on its way lies on the device too, so that an app killed meanwhile doesn't lose it.
import type { Prepared } from './story-job'
import { serverNow } from '../../core/clock'
import { snapGet, snapPut } from '../../core/net/copies'
import { ck, offDel } from '../../core/net/offline'

const PLACE = 'story-up', EXPIRES_MS = 86_400_000
const locks = navigator.locks as LockManager | undefined

export function keepStory(story: Prepared): Promise<unknown> {
  // Held as long as this page lives: another tab leaves the story to it.
  void locks?.request(PLACE, { ifAvailable: true }, lock => lock && new Promise(() => { /* until the end */ }))
  return snapPut(PLACE, story)
}

export function forgetStory(): void { void offDel('kv', ck(PLACE)) }

/** What a killed app was publishing. */
export async function leftStory(): Promise<Prepared | undefined> {
  const kept = await snapGet<Prepared>(PLACE)
  if (!kept || (await locks?.query())?.held?.some(({ name }) => name === PLACE)) return undefined
  if (serverNow() * 1000 - kept.at < EXPIRES_MS) return kept.v
  forgetStory()
  return undefined
}
