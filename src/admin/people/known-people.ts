// What stands on screen learns what a deed has changed, or what was just read: the lists of people, and the file of the one it concerns.
import { $ } from '../../core/dom'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { admRenew, openSheet } from '../kit'
import type { AdminUserEntry } from '../types'
import type { AdminUserDetail } from './records'

const redraw = (): void => {
  $('#admUserList')?.dispatchEvent(new Event('adm-people'))
}

/** The list and what a search in it has found are two readings. */
export function admPatchUser(id: number, given: Partial<AdminUserEntry>): void {
  const change = Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined))
  const known = [S.adminUsers, S.admUsersUi?.found?.users].flatMap(list => list?.find(user => user.id === id) ?? [])
  if (known.every(user => Object.entries(change).every(([key, value]) => user[key as keyof AdminUserEntry] === value)))
    return
  for (const user of known) Object.assign(user, change)
  redraw()
}

/** Reads somebody's file; their row says the same from then on. */
export async function readPerson(id: number): Promise<AdminUserDetail> {
  const detail = await api<AdminUserDetail>(`/admin/users/${id}/detail`)
  learnUser(detail)
  return detail
}

function learnUser({ user, online, limits, client = {}, push: { fcm = 0, web = 0 } = {} }: AdminUserDetail): void {
  const { id, display_name, username, avatar, phone, role, status } = user
  const { kind = '', version = '', notif = '', net = '' } = client
  admPatchUser(id, {
    display_name,
    username,
    avatar,
    phone,
    role,
    status: status as AdminUserEntry['status'],
    online,
    kind,
    version,
    notif: notif as AdminUserEntry['notif'],
    net,
    has_push: fcm + web > 0,
    ...(limits && { pro_until: limits.pro.active ? limits.pro.until! : 0 }),
  })
}

export function forgetUser(id: number): void {
  const others = ({ id: other }: AdminUserEntry): boolean => other !== id
  const found = S.admUsersUi?.found
  S.adminUsers = S.adminUsers?.filter(others)
  if (found) found.users = found.users.filter(others)
  redraw()
}

/** Reads a person's file anew if it is the one on screen: also for what ends after one has gone back to it. */
export function refreshFile(id: number): void {
  if (openSheet()?.dataset.uid === String(id)) void admRenew()
}

/** The same for a service's. */
export function refreshService(id: number): void {
  if (openSheet()?.dataset.svc === String(id)) void admRenew()
}
