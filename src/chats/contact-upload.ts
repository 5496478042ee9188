import type { Contact } from './types'
import { faNum } from '../core/format'
import { api } from '../core/net/api'

export interface Entry {
  name: string
  phone: string
}
interface Synced {
  synced: number
  contacts?: Contact[]
}

/** As many as the server takes in one request. */
const AT_ONCE = 1500

export async function sendContacts(entries: Entry[]): Promise<Synced> {
  const all: Synced = { synced: 0 }
  for (let from = 0; from < entries.length; from += AT_ONCE) {
    const { synced, contacts } = await api<Synced>('/contacts/sync', {
      method: 'POST',
      body: { contacts: entries.slice(from, from + AT_ONCE) },
    })
    all.synced += synced
    if (contacts) all.contacts = contacts
  }
  return all
}

export function syncedWords(synced: number, found: Contact[] | number = 0): string {
  const members = typeof found === 'number' ? found : found.filter(({ user }) => user).length
  // The server counts the whole address book, which may hold more than was sent now.
  return `✅ ${faNum(synced)} مخاطب همگام شد${members > 0 && members <= synced ? ` · ${faNum(members)} نفرشون عضون!` : ''}`
}
