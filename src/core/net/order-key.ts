import { tabMemory } from '../device'
import { S } from '../state'

const DAY = 86_400_000

/** Each account's keys by seed. The tab's store has them too, so that a reload repeats the same order. */
const keysByPlace = new Map<string, Map<string, string>>()

const placeOfAccount = (): string => `order_keys:${S.me?.id ?? 0}`

function keysAt(place: string): Map<string, string> {
  const stored = tabMemory.json<unknown>(place)
  const keys = keysByPlace.get(place) ?? new Map(Array.isArray(stored) ? stored as [string, string][] : [])
  keysByPlace.set(place, keys)
  return keys
}

/** A key begins with its time. */
const isOld = (key: string): boolean => Date.now() - parseInt(key, 36) > DAY

/**
 * The key of one purchase: the same for the same seed until `done`, so that a repeated order is never charged twice.
 * After a day the same thing is meant anew, next month's renewal for one.
 */
export function orderKey(seed: string): string {
  const place = placeOfAccount()
  const keys = keysAt(place)
  for (const [other, key] of keys) if (isOld(key)) keys.delete(other)
  const key = keys.get(seed) ?? `${Date.now().toString(36)}-${randomPart()}`
  keys.set(seed, key)
  tabMemory.setJson(place, [...keys])
  return key
}

/** It was asked for, and this page doesn't know yet that it has landed: it may be paid already. */
orderKey.open = (seed: string): boolean => {
  const key = keysAt(placeOfAccount()).get(seed)
  return !!key && !isOld(key)
}

/** The purchase has landed: the next one of the same thing is a new one. */
orderKey.done = (seed: string): void => {
  const place = placeOfAccount()
  const keys = keysAt(place)
  keys.delete(seed)
  tabMemory.setJson(place, [...keys])
}

function randomPart(): string {
  try { return crypto.getRandomValues(new Uint32Array(2)).join('-') } catch { return String(Math.random()).slice(2) /* no secure generator */ }
}
