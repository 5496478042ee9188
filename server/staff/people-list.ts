// The people of the service, as staff see them in lists.
import { personMatcher } from '../../src/admin/registry/person-match'
import type { AdminUserEntry } from '../../src/admin/types'
import { admin, everybody, type Account } from '../accounts/accounts'
import { clientState } from '../accounts/client-state'
import { net } from '../accounts/whereabouts'
import { api } from '../ground/api'
import { seconds } from '../ground/clock'
import { canWake } from '../ground/push'
import { onlineNow } from '../ground/realtime'
import { proUntil } from '../shop/pro'

/**
 * So many are listed without further conditions. Past that, people appear if they stand out, and
 * in a search nobody does.
 */
const MOST = 500
/** However long ago they came: staff look for them in the whole list, and resellers are chosen from it. */
const standsOut = (person: Account, online: Set<number>): boolean =>
  person.role !== 'user' || !!person.banned || online.has(person.id) || proUntil(person) > seconds()

function listed(person: Account, online: Set<number>): AdminUserEntry {
  const { id, public_id, display_name, username, phone, avatar, role, banned } = person
  // Missing for people whose app has never reported; they get empty texts in the columns that
  // depend on it.
  const client = clientState(id)
  const { kind = '', version = '', notif = '' } = client ?? {}
  return {
    id,
    public_id,
    display_name,
    username,
    phone,
    avatar,
    role,
    status: banned ? 'banned' : 'active',
    online: online.has(id),
    kind,
    version,
    notif,
    has_push: canWake(id),
    pro_until: proUntil(person),
    net: client ? net() : '',
  }
}

api.get('/admin/users', c => {
  admin(c)
  const online = new Set(onlineNow())
  // A search of nothing but spaces becomes empty and counts as no search.
  const words = c.req.query('q')?.trim()
  const found = words ? everybody().filter(personMatcher(words)) : everybody()
  // Turns a copy around, so the list that `everybody` gave keeps its order. Of 700 people without
  // a search, the first 500 are shown and from the other 200 those who stand out; a search shows
  // its first 500 hits.
  return c.json({
    users: found
      .toReversed()
      .filter((person, at) => at < MOST || (!words && standsOut(person, online)))
      .map(person => listed(person, online)),
  })
})
