// What happens to people's accounts and what staff do: one log, from which both the users' and the staff's is read.
import type { DeedName } from '../../src/admin/registry/audit-labels'
import { accountOf, type Account } from '../accounts/accounts'
import { loginOf } from '../accounts/sessions'
import { addressOf, type Asked } from '../ground/api'
import { seconds } from '../ground/clock'
import { longList, onLoad } from '../ground/state'
import { staffLook } from './alerts'

export interface Deed {
  id: number
  at: number
  /** Family and action. */
  action: DeedName
  /** What it was done to, in short. */
  target: string
  /** Who did it; nobody when the server did it by itself. */
  actor?: number
  ip?: string
  device?: string
  /** In whose log it stands, in words that are ready to be read. */
  user_id?: number
  text?: string
  cat?: 'auth' | 'money' | 'svc' | 'social' | 'admin'
}

export const deeds = longList<Deed>('deeds')
let last = 0
onLoad.push(() => {
  last = [...deeds.list.keys()].reduce((most, id) => Math.max(most, id), 0)
})

/** Of what kind a deed is, by the beginning of its name; the first that fits counts. */
const CATEGORIES: [beginning: string, cat: NonNullable<Deed['cat']>][] = [
  ['auth.', 'auth'],
  ['privacy.', 'auth'],
  ['wallet.', 'money'],
  ['pro.', 'money'],
  ['vpn.order', 'money'],
  ['vpn.renew', 'money'],
  ['vpn.bulk', 'money'],
  ['vpn.', 'svc'],
  ['shop.', 'svc'],
  ['reseller.', 'svc'],
  ['user.', 'social'],
  ['chat.', 'social'],
  ['contacts.', 'social'],
  ['report.', 'social'],
]
const categoryOf = (action: DeedName): NonNullable<Deed['cat']> =>
  CATEGORIES.find(([beginning]) => action.startsWith(beginning))?.[1] ?? 'admin'

export interface Told {
  /** Who does it, where the request doesn't tell yet. */
  by?: Account
  /** Whose account it concerns; with `text` it stands in their log. */
  user?: Account
  target?: string | number
  text?: string
  /** Where its name doesn't tell. */
  cat?: Deed['cat']
}

export function keep(deed: Omit<Deed, 'id'>): void {
  const kept = { ...deed, id: ++last }
  deeds.list.set(kept.id, kept)
  deeds.changed(kept)
}

export function toman(amount: number): string {
  return `${amount.toLocaleString('fa')} تومان`
}

/** `c` is the request that did it; without one the server did it by itself. Never put a secret into it. */
export function note(
  c: Asked | undefined,
  action: DeedName,
  { by, user, target = '', text, cat = categoryOf(action) }: Told = {},
): void {
  const login = c && loginOf(c)
  const actor = by?.id ?? login?.user_id
  keep({
    at: seconds(),
    action,
    target: String(target),
    cat,
    ...(actor && { actor }),
    ...(c && { ip: addressOf(c), device: (c.req.header('User-Agent') ?? '').slice(0, 300) }),
    ...(user && { user_id: user.id }),
    ...(text && { text }),
  })
  // Of what customers do staff are alerted where it concerns them.
  if (!actor || accountOf(actor)?.role === 'admin') staffLook(user?.id, actor)
}
