// What this device remembers of notes: how fast they play, which were heard, where each was left.
import { deviceMemory } from '../../core/device'
import { faNum } from '../../core/format'

export const VOICE_SPEED_KEY = 'voiceSpeed'
const HEARD_KEY = 'heardNotes'
const POS_KEY = 'notePos'
const SPEEDS = [1, 1.5, 2] as const

const MOST_HEARD = 800
/** Who left a note within its first moment starts again. */
const FIRST_S = 1

export function voiceSpeed(): number {
  const speed = Number(deviceMemory.get(VOICE_SPEED_KEY))
  return SPEEDS.find(known => known === speed) ?? 1
}

export function nextSpeed(): number {
  return SPEEDS[(SPEEDS.findIndex(speed => speed === voiceSpeed()) + 1) % SPEEDS.length]!
}

export function speedLabel(speed: number): string {
  return `${faNum(speed)}×`
}

function heard(): number[] {
  const ids = deviceMemory.json<unknown>(HEARD_KEY)
  return Array.isArray(ids) ? (ids as number[]) : []
}

export function isVoiceHeard(id: number): boolean {
  return heard().includes(id)
}

export function keepHeard(id: number): void {
  const ids = heard()
  if (!ids.includes(id)) deviceMemory.setJson(HEARD_KEY, [...ids, id].slice(-MOST_HEARD))
}

type Positions = Record<string, number>

function positions(): Positions {
  const kept = deviceMemory.json<unknown>(POS_KEY)
  return typeof kept === 'object' && kept && !Array.isArray(kept) ? (kept as Positions) : {}
}

/** Seconds; 0 for a note that starts at its beginning. */
export function getNotePos(id: number): number {
  return Number(positions()[id]) || 0
}

export function setNotePos(id: number, seconds: number): void {
  const kept = positions()
  if (seconds > FIRST_S) kept[id] = seconds
  else if (id in kept) delete kept[id]
  else return
  deviceMemory.setJson(POS_KEY, kept)
}
