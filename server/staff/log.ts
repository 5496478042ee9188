// What happens to people's accounts and what staff do: one log, from which both the users' and the staff's is read.
import type { Account } from '../accounts/accounts'
import { loginOf } from '../accounts/sessions'
import { addressOf, type Asked } from '../ground/api'
import { seconds } from '../ground/clock'
import { longList, onLoad } from '../ground/state'

export interface Deed {
  id: number
  at: number
  /** Family and action: "wallet.topup_request". */
  action: string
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
  icon?: string
}

export const deeds = longList<Deed>('deeds')
let last = 0
onLoad.push(() => { last = Math.max(0, ...deeds.list.keys()) })

export interface Told {
  /** Who does it, where the request doesn't tell yet. */
  by?: Account
  /** Whose account it concerns; with `text` it stands in their log. */
  user?: Account
  target?: string | number
  text?: string
  cat?: Deed['cat']
  icon?: string
}

export function toman(amount: number): string { return `${amount.toLocaleString('fa')} تومان` }

/** `c` is the request that did it; without one the server did it by itself. Never put a secret into it. */
export function note(c: Asked | undefined, action: string, { by, user, target = '', text, cat, icon }: Told = {}): void {
  const login = c && loginOf(c), actor = by?.id ?? login?.user_id
  const deed: Deed = {
    id: ++last, at: seconds(), action, target: String(target),
    ...actor && { actor }, ...c && { ip: addressOf(c), device: (c.req.header('User-Agent') ?? '').slice(0, 300) },
    ...user && { user_id: user.id }, ...text && { text }, ...cat && { cat }, ...icon && { icon },
  }
  deeds.list.set(deed.id, deed)
  deeds.changed(deed)
}
