// The picture of a secret chat's key, which two people compare to be sure that nobody sits between them.
import { utf8 } from '../../core/pure/bytes'

/** Each device shows these, so neither they nor their order ever change. */
export const EMOJI = [
  '🍎',
  '🍌',
  '🍉',
  '🍇',
  '🍓',
  '🍒',
  '🥝',
  '🌽',
  '🍄',
  '🌻',
  '🌹',
  '🌵',
  '🌲',
  '🍀',
  '☀️',
  '🌙',
  '⭐',
  '☁️',
  '❄️',
  '🌈',
  '⚡',
  '🔥',
  '🌊',
  '🏔️',
  '🏝️',
  '🌋',
  '🔑',
  '⚓',
  '✂️',
  '☎️',
  '✏️',
  '⌚',
  '🕯️',
  '🎁',
  '🔔',
  '📷',
  '💡',
  '🔨',
  '🚂',
  '⛵',
  '🚲',
  '🚀',
  '🎸',
  '🎺',
  '🥁',
  '🎻',
  '⚽',
  '🏀',
  '🎾',
  '🎯',
  '🐢',
  '🐱',
  '🐘',
  '🐬',
  '🦋',
  '🐝',
  '🦁',
  '🐧',
  '🦉',
  '🐫',
  '🐟',
  '🦊',
  '🐰',
  '🐸',
]

export interface Fingerprint {
  emoji: string[]
  hex: string
}

/** The same on both sides; null while a half is missing. */
export async function fingerprint(mine?: string, theirs?: string): Promise<Fingerprint | null> {
  if (!mine || !theirs) return null
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', utf8([mine, theirs].sort().join('|'))))
  const hex = Array.from(digest.subarray(0, 16), byte => byte.toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()
  return { emoji: Array.from(digest.subarray(0, 8), byte => EMOJI[byte % 64]!), hex: hex.match(/.{4}/g)!.join(' ') }
}
