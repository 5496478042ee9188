// What the administrator closed or took away. Administrators themselves meet neither.
import { S } from '../state'

const listed = (list: string[] | undefined, key: string): boolean =>
  !!S.me && S.me.role !== 'admin' && !!list?.includes(key)

/** Under maintenance: its page says so. An old copy's word may no longer hold, and what lies on the device opens without the server. */
export function sectionMaintained(key: string): boolean {
  return !S.bootOffline && listed(S.maintSections, key)
}
/** Gone from the dock and from every way to it. */
export function sectionHidden(key: string): boolean {
  return listed(S.hiddenSections, key)
}
