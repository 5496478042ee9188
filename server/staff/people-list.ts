// The people of the service, as staff see them in lists.
import { admin, everybody, type Account } from '../accounts/accounts'
import { clientState } from '../accounts/client-state'
import { api } from '../ground/api'
import { devicesOf } from '../ground/push'
import { onlineNow } from '../ground/realtime'

const MOST = 500

export function listedPerson({ id, display_name, username, phone, avatar, role }: Account, online = new Set(onlineNow())): object {
  const { kind = '', version = '', notif = '' } = clientState(id) ?? {}
  return {
    id, display_name, username, phone, avatar, role, status: 'active', online: online.has(id), kind, version, notif,
    has_push: Object.values(devicesOf(id)).some(Boolean), pro_until: 0,
  }
}

api.get('/admin/users', c => {
  admin(c)
  const online = new Set(onlineNow())
  return c.json({ users: everybody().toReversed().slice(0, MOST).map(person => listedPerson(person, online)) })
})
