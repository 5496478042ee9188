// The phone's own part of its request for a new password: the code that staff approve comes back sealed for it alone.
import { PW_HELP, pwHelpPending, type HelpTicket } from './help-ticket'
import { deviceMemory } from '../../core/device'
import { randomBytes, utf8 } from '../../core/pure/bytes'
import { importPrivate, importPublic } from '../../core/pure/open-sealed'
import { S } from '../../core/state'
import { openWith } from '../keys/aes'
import { mintIdentity, publicHalf } from '../keys/identity-key'

export function _hex(bytes: Uint8Array): string {
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}

export interface AskingDevice {
  dev_pub: string
  ticket_hash: string
  push?: { fcm: string } | { web: PushSubscriptionJSON }
}

/** Makes and keeps a ticket; null where the phone can't, and then the code comes by other means. */
export async function pwHelpNewDevice(username: string): Promise<AskingDevice | null> {
  try {
    // One for this account may wait there already: asked again it is the same one, and its yes still opens here.
    const kept = pwHelpPending()
    const same = kept?.username.toLowerCase() === username.toLowerCase()
    const { ticket, priv } = same ? kept : { ticket: _hex(randomBytes(32)), priv: (await mintIdentity()).jwk }
    const dev_pub = await publicHalf(priv)
    const ticket_hash = _hex(new Uint8Array(await crypto.subtle.digest('SHA-256', utf8(ticket))))
    if (!deviceMemory.setJson(PW_HELP, { username, ticket, priv, at: Date.now(), unsure: true } satisfies HelpTicket))
      return null
    const push = await wayToWake()
    return { dev_pub, ticket_hash, ...(push && { push }) }
  } catch {
    return null /* no cryptography here */
  }
}

async function wayToWake(): Promise<AskingDevice['push']> {
  if (S._fcmToken) return { fcm: S._fcmToken }
  try {
    // `ready` would wait for ever where no worker is registered.
    const subscription = await (await navigator.serviceWorker.getRegistration())?.pushManager.getSubscription()
    return subscription ? { web: subscription.toJSON() } : undefined
  } catch {
    return undefined /* the app looks for itself when it opens */
  }
}

export async function pwHelpOpen(priv: JsonWebKey, box: string): Promise<string | null> {
  try {
    const { eph, iv, ct } = JSON.parse(box) as { eph: string; iv: string; ct: string }
    const [own, server] = await Promise.all([importPrivate(priv), importPublic(eph)])
    const key = await crypto.subtle.deriveKey(
      { name: 'ECDH', public: server },
      own,
      { name: 'AES-GCM', length: 256 },
      false,
      ['decrypt'],
    )
    return await openWith(key, iv, ct)
  } catch {
    return null /* sealed for another request */
  }
}
