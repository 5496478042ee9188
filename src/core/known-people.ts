import { S, type User } from './state'

export type Known = Pick<User, 'id' | 'display_name' | 'username' | 'avatar'>

/** Whom one writes with, then one's contacts under the names they have there; each person once. */
export function knownPeople(): Known[] {
  const people = new Map<number, Known>()
  const add = (id: number | undefined, known: Omit<Known, 'id'>): void => {
    if (id && id !== S.me?.id && !people.has(id)) people.set(id, { id, ...known })
  }
  for (const { type, peer_id, title, peer_username, avatar = '' } of S.chats)
    if (type === 'private') add(peer_id, { display_name: title, username: peer_username ?? '', avatar })
  for (const { name, user } of S.contacts ?? [])
    if (user) add(user.id, { ...user, display_name: name || user.display_name })
  return [...people.values()]
}
