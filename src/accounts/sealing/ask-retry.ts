// Asks senders to seal again what was sealed for a key that this account no longer has.
import { api } from '../../core/net/api'
import type { Message } from '../../conversation/types'

/** Only what is younger: a changed key must not bring a whole history with it. */
const E2EE_HEAL_DAYS = 3
const GATHER_MS = 1500
const MOST_IDS = 300

const asked = new Set<number>()
let asking: ReturnType<typeof setTimeout> | undefined

export function healable(createdAt: number | undefined): boolean {
  return Date.now() / 1000 - (createdAt ?? 0) <= E2EE_HEAL_DAYS * 86_400
}

export function e2eeAskRetry({ id, sender_id, created_at }: Message): void {
  if (!(id > 0) || asked.has(id) || !sender_id || !healable(created_at)) return
  asked.add(id)
  clearTimeout(asking)
  asking = setTimeout(() => {
    api('/e2ee/retry', { method: 'POST', body: { ids: [...asked].slice(-MOST_IDS) } }).catch(() => { /* the next one asks for these too */ })
  }, GATHER_MS)
}

/** It has been sealed again, and may be asked for once more if that doesn't open either. */
export function askAgain(id: number): void { asked.delete(id) }
