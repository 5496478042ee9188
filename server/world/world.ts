// The small living world that a first start finds. These people exist on this machine only, so their password is no secret.
import { randomBytes } from 'node:crypto'
import { mintIdentity } from '../../src/accounts/keys/identity-key'
import { KG } from '../../src/accounts/keys/key-guard'
import { addAccount, byUsername, type Account } from '../accounts/accounts'
import { allChats } from '../chats/chats'
import { keyOf } from '../accounts/keys'
import { credential } from '../accounts/password'
import { fillChats } from './world-chats'
import { fillDevices } from './world-devices'
import { fillLog } from './world-log'
import { fillStore } from './world-shop'
import { fillStaff } from './world-staff'
import { fillStories } from './world-stories'

export const DEMO_PASSWORD = 'vesk-demo'

const PEOPLE: Pick<Account, 'username' | 'display_name' | 'phone' | 'role' | 'bio' | 'wallet_balance'>[] = [
  {
    username: 'admin',
    display_name: 'نیلوفر رضایی',
    role: 'admin',
    phone: '+989120000001',
    bio: 'مدیرِ سرویس',
    wallet_balance: 5_000_000,
  },
  {
    username: 'reseller',
    display_name: 'کاوه مرادی',
    role: 'reseller',
    phone: '+989120000002',
    bio: 'نمایندهٔ فروش در شیراز',
    wallet_balance: 2_400_000,
  },
  {
    username: 'sara',
    display_name: 'سارا احمدی',
    role: 'user',
    phone: '+989120000003',
    bio: 'عکاسِ خیابان و کوه',
    wallet_balance: 350_000,
  },
  {
    username: 'reza',
    display_name: 'رضا کریمی',
    role: 'user',
    phone: '+989120000004',
    bio: '',
    wallet_balance: 80_000,
  },
  {
    username: 'mina',
    display_name: 'مینا تهرانی',
    role: 'user',
    phone: '+989120000005',
    bio: 'کتاب، چای، باران',
    wallet_balance: 0,
  },
  {
    username: 'alex',
    display_name: 'Alex Morgan',
    role: 'user',
    phone: '+447000000006',
    bio: 'Learning Persian, one word a day',
    wallet_balance: 120_000,
  },
]

export async function populate(): Promise<void> {
  if (!PEOPLE.some(({ username }) => byUsername(username))) await addPeople()
  // Somebody has another name now, or is gone: the world stays as its people have left it.
  if (!PEOPLE.every(({ username }) => byUsername(username))) return
  if (!allChats().length) await fillChats()
  await fillStore()
  await fillStories()
  fillLog()
  fillStaff()
  fillDevices()
}

/** Everybody gets a real key, sealed under the password as their own device would have done it. */
async function addPeople(): Promise<void> {
  // One derivation for all, because it takes its time on purpose, and they share the password anyway.
  const salt = randomBytes(16).toString('base64')
  const { authProof, kek } = await KG.fromPassword(DEMO_PASSWORD, salt)
  const signIn = { salt, ...(await credential({ auth: authProof })) }
  for (const person of PEOPLE) {
    const { pub, jwk } = await mintIdentity()
    Object.assign(keyOf(addAccount({ ...person, ...signIn }).id), { pub, v2: await KG.wrap(kek, jwk) })
  }
}
