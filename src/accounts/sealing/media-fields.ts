// What a sealed media message carries beside its file key, checked on both sides.
import { kindOf, MESSAGE_TYPES } from '../../core/pure/message-kinds'

/** Every byte counts: the server refuses a longer sealed body. */
export const E2EE_BODY_MAX = 12_000

/** The types whose sealed body describes a file; other bodies are the words themselves, or a poll's. */
export const E2EE_MEDIA_TYPES: ReadonlySet<string> = new Set(
  MESSAGE_TYPES.filter(type => kindOf(type).seals === 'file'),
)

/** A bound on the sealed body's length, to refuse a long caption before its file goes up. */
export function sealedLen(text: string): number {
  return 40 + 4 * Math.ceil((new TextEncoder().encode(text).length + 16) / 3)
}

/** A voice note's bars as JSON text, or null. */
export function validWaveform(waveform: unknown): string | null {
  if (typeof waveform !== 'string' || waveform.length >= 1200) return null
  try {
    const bars = JSON.parse(waveform) as unknown
    return Array.isArray(bars) && bars.length <= 64 && bars.every(Number.isFinite) ? waveform : null
  } catch {
    return null /* not a list at all */
  }
}

export function wfField(waveform: unknown): { wf?: string } {
  const wf = validWaveform(waveform)
  return wf === null ? {} : { wf }
}

/** A picture's blurred preview, which becomes an image source: nothing but a small JPEG passes. */
export function thField(th: unknown): { th?: string } {
  return typeof th === 'string' && th.length < 4000 && /^data:image\/jpeg;base64,[A-Za-z0-9+/=]+$/.test(th)
    ? { th }
    : {}
}
