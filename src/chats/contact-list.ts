import type { Contact } from './types'
import { renderChatList } from './list'
import { serverNow } from '../core/clock'
import { cachedGet, snapGet } from '../core/net/copies'
import { S, signedIn } from '../core/state'

/** Reads the address book anew; `at` is set when it is this device's copy. Fails when there is neither. */
export async function loadContacts(): Promise<{ contacts: Contact[]; at: number }> {
  const owner = S.me?.id
  const { d, at } = await cachedGet<{ contacts?: Contact[] }>('/contacts')
  const contacts = d.contacts ?? []
  if (S.me?.id === owner) {
    S.contacts = contacts
    if (S.tab === 'chats') renderChatList()
  }
  return { contacts, at }
}

const DAY_MS = 86_400_000

/** For each start and each link: an address book changes seldom, and whoever opens it asks anew. */
export async function contactsKnown(): Promise<void> {
  const kept = await snapGet<{ contacts?: Contact[] }>('/contacts')
  if (kept && serverNow() * 1000 - kept.at < DAY_MS) S.contacts ??= kept.v.contacts ?? []
  else await refreshContacts()
}

export async function refreshContacts(): Promise<void> {
  if (!signedIn()) return
  try {
    await loadContacts()
  } catch {
    /* those known so far stay */
  }
}
