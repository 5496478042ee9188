// What the user has chosen in a message, such as a vote, kept on this device until the server has it.
import { byServer } from './clock'
import { deviceMemory } from './device'
import { S } from './state'

export interface WaitingChoice<Value> {
  value: Value
  /** By this phone's clock, in milliseconds. */
  at: number
}

export interface WaitingChoices<Value> {
  /** By message. */
  all: () => Record<number, WaitingChoice<Value>>
  /** The newest takes an older one's place. */
  keep: (id: number, choice: WaitingChoice<Value>) => void
  /** The server has it. A newer one goes on waiting. */
  done: (id: number, choice: WaitingChoice<Value>) => void
}

export function waitingChoices<Value>(name: string): WaitingChoices<Value> {
  const place = (): string => `chosen:${name}:${S.me?.id ?? 0}`
  const all = (): Record<number, WaitingChoice<Value>> => deviceMemory.json(place()) ?? {}
  return {
    all,
    keep: (id, choice) => {
      deviceMemory.setJson(place(), { ...all(), [id]: choice })
    },
    done: (id, { at }) => {
      const { [id]: waiting, ...others } = all()
      if (waiting?.at !== at) return
      if (Object.keys(others).length) deviceMemory.setJson(place(), others)
      else deviceMemory.del(place())
    },
  }
}

/** With it the server can tell that the same person has chosen anew on another device since. */
export function madeAt({ at }: { at: number }): { made_at: number } {
  return { made_at: byServer(at) }
}
