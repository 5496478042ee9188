// What stands on screen learns what a deed has changed: the list of people, and the file of the one it concerns.
import { $ } from '../../core/dom'
import { S } from '../../core/state'
import { admRe, openSheet, openTool } from '../kit'
import type { AdminUserEntry } from '../types'

const redraw = (): void => { $('#admUserList')?.dispatchEvent(new Event('adm-people')) }

/** The list and what a search in it has found are two readings. */
export function admPatchUser(id: number, change: Partial<AdminUserEntry>): void {
  for (const list of [S.adminUsers, S.admUsersUi?.found?.users]) Object.assign(list?.find(user => user.id === id) ?? {}, change)
  redraw()
}

export function forgetUser(id: number): void {
  const others = ({ id: other }: AdminUserEntry): boolean => other !== id, found = S.admUsersUi?.found
  S.adminUsers = S.adminUsers?.filter(others)
  if (found) found.users = found.users.filter(others)
  redraw()
}

/** Reads a person's file anew if it is the one on screen: also for what ends after one has gone back to it. */
export function refreshFile(id: number): void {
  if (openSheet()?.dataset.uid === String(id)) void admRe(() => openTool('adminUserSheet', { id }))
}

/** The same for a service's. */
export function refreshService(id: number): void {
  if (openSheet()?.dataset.svc === String(id)) void admRe(() => openTool('adminServiceSheet', id))
}
