// The story on its way lies on the device too, so that an app killed meanwhile doesn't lose it.
import type { Prepared } from './story-job'
import { serverNow } from '../../core/clock'
import { snapGet, snapPut, type Snapshot } from '../../core/net/copies'
import { ck, offDel } from '../../core/net/offline'

const PLACE = 'story-up', EXPIRES_MS = 86_400_000
const locks = navigator.locks as LockManager | undefined

/** Held as long as this page lives: another tab leaves the story to it. */
const untilTheEnd = (): Promise<never> => new Promise(() => { /* the page's end frees it */ })

export function keepStory(story: Prepared): Promise<unknown> {
  void locks?.request(PLACE, { ifAvailable: true }, lock => lock && untilTheEnd())
  return snapPut(PLACE, story)
}

export function forgetStory(): void { void offDel('kv', ck(PLACE)) }

/** What a killed app was publishing. A page that has just been closed still holds the story for a moment, and one that is open may publish it yet: both are waited for. */
export async function leftStory(): Promise<Prepared | undefined> {
  const read = (): Promise<Snapshot<Prepared> | null> => snapGet<Prepared>(PLACE)
  let kept = await read()
  if (!kept) return undefined
  if (locks) {
    kept = await new Promise(free => void locks.request(PLACE, async () => {
      const left = await read()
      free(left)
      return left && untilTheEnd()
    }))
  }
  if (!kept) return undefined
  if (serverNow() * 1000 - kept.at < EXPIRES_MS) return kept.v
  forgetStory()
  return undefined
}
