import type { Contact } from './types'
import { renderChatList } from './list'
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

/** At a start there are those from the device: whoever rings may be one of them. Each link asks anew, for a friend may have joined. */
export async function refreshContacts(): Promise<void> {
  if (!signedIn()) return
  const linked = S.socket?.connected
  try {
    S.contacts ??= (await snapGet<{ contacts?: Contact[] }>('/contacts'))?.v.contacts
    if (linked) await loadContacts()
  } catch {
    /* those known so far stay */
  }
}
