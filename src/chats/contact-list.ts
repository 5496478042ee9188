import type { Contact } from './types'
import { renderChatList } from './list'
import { cachedGet } from '../core/net/copies'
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

/** For each start and each link: a friend may have joined. */
export async function refreshContacts(): Promise<void> {
  if (!signedIn()) return
  try {
    await loadContacts()
  } catch {
    /* those known so far stay */
  }
}
