// The people who have an account, and who of them is asking.
import { Refusal, type Asked } from '../ground/api'
import { privacy, type PrivacyChoices } from './privacy-choices'
import { loginOf, type Session } from './sessions'
import { seconds } from '../ground/clock'
import { table } from '../ground/state'

export type Role = 'user' | 'reseller' | 'admin'

export interface Account {
  id: number
  /** The number that people see and give each other. */
  public_id: number
  username: string
  display_name: string
  /** "+" and digits. */
  phone: string
  /** Since when, if not from the start. */
  phone_since?: number
  role: Role
  avatar: string
  bio: string
  wallpaper: string | null
  /** Whole Toman. */
  wallet_balance: number
  last_seen: number
  created_at: number
  /** The code with which this person was invited, or empty. */
  referral: string
  /** Base64, for deriving the password's two halves on the device. */
  salt: string
  /** Slow hash of the folded password, until a login has moved the account to the proof. */
  password?: string
  /** Slow hash of the proof that is derived from the password: from then on the password itself isn't needed. */
  proof?: string
  /** The key shared with the authenticator app; which half minute's code was used last, and by which page. */
  second_factor?: { secret: string; on: boolean; used: number; used_by?: string | undefined }
  /** Put out by staff, and kept out. */
  banned?: true | undefined
  /** Closed by staff: nameless since then. What it had been called is kept until it is wiped. */
  closed?: { username?: string; display_name?: string }
  /** A reseller's own share in percent, in place of everybody's. */
  reseller_discount?: number | undefined
  /** The reseller above this one, when staff have named one. */
  parent_id?: number | undefined
}

const accounts = table('accounts', () => ({ last: 0, people: {} as Record<number, Account> }))

export function everybody(): Account[] {
  return Object.values(accounts.people).filter(({ closed }) => !closed)
}
export function closedAccounts(): Account[] {
  return Object.values(accounts.people).filter(({ closed }) => closed)
}
/** Closed ones too: chats and the books still refer to them. */
export function accountOf(id: number): Account | undefined {
  return accounts.people[id]
}

export function byUsername(username: string): Account | undefined {
  const name = username.toLowerCase()
  return everybody().find(account => account.username.toLowerCase() === name)
}

/** Called with each person who signs up, and with the address they come from, before they are answered. */
export const onSignUp: ((account: Account, from: string) => void)[] = []

/** Called with each account that staff close, and later with each one that they wipe: every room puts away its own. */
export const onClose: ((account: Account) => void)[] = []
export const onWipe: ((account: Account) => void)[] = []

export type NewAccount = Pick<Account, 'username' | 'display_name' | 'phone' | 'salt'> & Partial<Account>

export const nameTaken = (): Refusal => new Refusal('این نام کاربری قبلاً گرفته شده', 409)

export function addAccount(given: NewAccount): Account {
  if (byUsername(given.username)) throw nameTaken()
  const id = ++accounts.last
  return (accounts.people[id] = {
    role: 'user',
    avatar: '',
    bio: '',
    wallpaper: null,
    wallet_balance: 0,
    last_seen: seconds(),
    created_at: seconds(),
    referral: '',
    ...given,
    id,
    public_id: 10_000 + id,
  })
}

export type OwnRecord = Omit<
  Account,
  | 'phone_since'
  | 'created_at'
  | 'referral'
  | 'salt'
  | 'password'
  | 'proof'
  | 'second_factor'
  | 'banned'
  | 'closed'
  | 'reseller_discount'
  | 'parent_id'
> &
  PrivacyChoices

/** A person's record as they see it themselves; never a hash, a salt or a key. */
export function ownRecord(account: Account): OwnRecord {
  const { id, public_id, username, display_name, phone, role, avatar, bio, wallpaper, wallet_balance, last_seen } =
    account
  return {
    id,
    public_id,
    username,
    display_name,
    phone,
    role,
    avatar,
    bio,
    wallpaper,
    wallet_balance,
    last_seen,
    ...privacy.choices[id],
  }
}

/** Who asks; nobody for a guest. */
export function asker(c: Asked): Account | undefined {
  const login = loginOf(c)
  return login && accountOf(login.user_id)
}

/** Who asks, and with which login; refuses guests. */
export function signedIn(c: Asked): { me: Account; login: Session } {
  const login = loginOf(c)
  const me = login && accountOf(login.user_id)
  if (!me) throw new Refusal('برای این کار وارد حسابت شو', 401)
  return { me, login }
}

/** Ask before anybody is signed in. */
export function needOpen({ banned }: Account): void {
  if (banned) throw new Refusal('این حساب مسدود شده — با پشتیبانی تماس بگیر', 403)
}

export function admin(c: Asked): Account {
  const { me } = signedIn(c)
  if (me.role !== 'admin') throw new Refusal('این بخش فقط برای مدیر است', 403)
  return me
}
