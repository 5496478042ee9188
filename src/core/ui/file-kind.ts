import { icon } from './icons'
import type { Markup } from '../markup'

/** The short label on a file's icon. */
export function fileExt(name?: string | null): string {
  return (name ?? '').split('.').at(-1)!.slice(0, 4).toUpperCase() || 'FILE'
}

/** Plays as audio inside the chat. */
export function isAudioFile(name?: string | null): boolean {
  return /\.(mp3|m4a|aac|og[ga]|opus|wav|flac|weba)$/i.test(name ?? '')
}

export const MUSIC_SVG: Markup = icon('music')
