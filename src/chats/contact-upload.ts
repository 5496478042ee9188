import type { Contact } from './types'
import { faNum } from '../core/format'
import { api } from '../core/net/api'

export interface Entry { name: string; phone: string }
interface Synced { synced: number; contacts?: Contact[] }

export function sendContacts(contacts: Entry[]): Promise<Synced> { return api('/contacts/sync', { method: 'POST', body: { contacts } }) }

export function syncedWords(synced: number, found: Contact[] | number = 0): string {
  const members = typeof found === 'number' ? found : found.filter(({ user }) => user).length
  // The server counts the whole address book, which may hold more than was sent now.
  return `✅ ${faNum(synced)} مخاطب همگام شد${members > 0 && members <= synced ? ` · ${faNum(members)} نفرشون عضون!` : ''}`
}
