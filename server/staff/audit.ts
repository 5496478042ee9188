// Who did what: staff's own deeds, movements of money, and sign-ins.
import { accountOf, admin } from '../accounts/accounts'
import { api } from '../ground/api'
import { maybe, oneOf, whole } from '../ground/checks'
import { deeds, type Deed } from './log'

/**
 * Lists the deeds that pass at least one of three tests: done by staff, about money, or about
 * signing in. A deed may pass several, and a kind in the request narrows the list to one test.
 * What passes is sorted by falling id and cut to the limit, and the last id received serves as
 * `before` for older ones.
 */
const byStaff = ({ actor, user_id }: Deed): boolean =>
  !!actor && actor !== user_id && accountOf(actor)?.role === 'admin'
const KINDS = {
  // An `admin.` action counts whoever did it. Other actions count when an admin did them to
  // somebody else, except sign-ins.
  admin: (deed: Deed): boolean =>
    deed.action.startsWith('admin.') || (byStaff(deed) && !deed.action.startsWith('auth.login')),
  money: ({ action, cat }: Deed): boolean => cat === 'money' || action.startsWith('wallet.'),
  auth: ({ action, cat }: Deed): boolean => cat === 'auth' || action.startsWith('auth.'),
}
const isAudited = (deed: Deed): boolean => Object.values(KINDS).some(isOfKind => isOfKind(deed))

/** Whom it was done to, unless they did it themselves, and what it was about. */
function targetOf({ user_id, actor, target }: Deed): string {
  const user = accountOf(user_id ?? 0)
  return [user_id !== actor && user && `@${user.username}`, target !== user?.username && target]
    .filter(Boolean)
    .join(' · ')
}

api.get('/admin/audit', c => {
  admin(c)
  const kind = maybe(oneOf('admin', 'money', 'auth'))(c.req.query('kind'))
  const isWanted = kind ? KINDS[kind] : isAudited
  const limit = whole(1, 100)(Number(c.req.query('limit') ?? 100))
  const before = Number(c.req.query('before')) || Infinity
  const found = [...deeds.list.values()]
    .filter(deed => deed.id < before && isWanted(deed))
    .sort((one, other) => other.id - one.id)
    .slice(0, limit)
  return c.json({
    audit: found.map(deed => {
      const { id, action, actor, at, ip } = deed
      return { id, action, target: targetOf(deed), actor: actor && accountOf(actor)?.username, at, ip }
    }),
  })
})
