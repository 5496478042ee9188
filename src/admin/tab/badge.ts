// How much waits for the staff, on the tile that leads to the console.
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { api } from '../../core/net/api'
import { beginOpening } from '../../core/opening'
import { S } from '../../core/state'
import type { AdminHome } from '../registry/live'

export function updateAdminBadge(): void {
  const badge = $('[data-admin-badge]')
  const count = (S.adminNeed ?? 0) + (S.adminUnseen ?? 0)
  if (!badge) return
  badge.textContent = count > 99 ? `${faNum(99)}+` : count > 0 ? faNum(count) : ''
  badge.hidden = count <= 0
}

/** Reads what waits and what is switched on; the newest reading counts. */
export async function admFetchHome(): Promise<AdminHome | undefined> {
  const opening = beginOpening('console summary')
  const home = await api<AdminHome | undefined>('/admin/home').catch(() => undefined)
  if (opening.over || !home?.needs) return undefined
  S.adminHome = home
  S.adminNeed = Number(home.needs.total) || 0
  S.adminUnseen = 0
  updateAdminBadge()
  return home
}

export async function refreshAdminNeed(): Promise<void> {
  await admFetchHome()
}
