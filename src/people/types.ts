import type { User } from '../core/state'

/** Somebody in a group or channel. */
export type Member = User & { member_role: 'owner' | 'admin' | 'member' }

/** One of a person's photos. Number 0 stands for an avatar that the server's list doesn't have; it can't be deleted. */
export interface ProfilePhoto {
  id: number
  file_path: string
}
