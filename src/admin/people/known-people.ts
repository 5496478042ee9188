// What stands on screen learns what a deed has changed: the list of people, and the file of the one it concerns.
import { $ } from '../../core/dom'
import { S } from '../../core/state'
import { element } from '../../core/markup'
import { admRe, markOpened, openSheet, openTool } from '../kit'
import { adminUserRow } from '../registry/person-row'
import type { AdminUserEntry } from '../types'

export function admPatchUser(id: number, change: Partial<AdminUserEntry>): void {
  const known = S.adminUsers?.find(user => user.id === id)
  if (!known) return
  Object.assign(known, change)
  const row = $(`#admPane [data-uid="${id}"]`)
  row?.replaceWith(element(adminUserRow(known, $('.adm-mark', row) ? row.classList.contains('is-picked') : undefined)))
  markOpened()
}

export function forgetUser(id: number): void {
  S.adminUsers = S.adminUsers?.filter(user => user.id !== id)
  $(`#admPane [data-uid="${id}"]`)?.remove()
}

/** Reads a person's file anew if it is the one on screen. */
export function refreshFile(id: number): void {
  if (openSheet()?.dataset.uid === String(id)) void admRe(() => openTool('adminUserSheet', { id }))
}
