// What staff do to a person's account. The deeds are the same for one person and for many at once.
import { accountOf, admin, everybody, onClose, type Account, type Role } from '../accounts/accounts'
import { keyOf, resealed } from '../accounts/keys'
import { credential, needOwner } from '../accounts/password'
import { endSessionsOf } from '../accounts/sessions'
import { newChat, privateChat } from '../chats/chats'
import { post } from '../chats/message-send'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, fields, idIn, matching, maybe, oneOf, telling, text, whole } from '../ground/checks'
import { dropFiles } from '../ground/files'
import { tell } from '../ground/realtime'
import { enter, entriesOf } from '../shop/ledger'
import { isReseller } from '../shop/pricing'
import { once, repeatKey } from '../shop/purchases'
import { note, toman } from './log'

/**
 * Closing an account keeps its record, so accountOf still finds it and it needs a refusal of its
 * own. Both refusals are 404, and the caller gets only an account that is open.
 */
export function personIn(c: Asked): Account {
  const person = accountOf(idIn(c))
  if (person?.closed) throw new Refusal('این حساب حذف شده است', 404)
  if (!person) throw new Refusal('این کاربر پیدا نشد', 404)
  return person
}

/** Their open pages read anew who they are and what they have. */
function refresh(person: Account): void {
  tell(person.id, 'wallet:updated', { amount: 0 })
}

export function setBanned(c: Asked, person: Account, banned: boolean): void {
  // Stops before anything is written, so banning somebody twice neither ends sessions again nor
  // adds a second log entry. The double negation makes an absent flag count as not banned.
  if (!!person.banned === banned) return
  person.banned = banned || undefined
  if (banned) endSessionsOf(person.id)
  note(c, banned ? 'admin.user_ban' : 'admin.user_unban', {
    user: person,
    target: person.username,
    text: banned ? 'مسدود شد' : 'از مسدودی درآمد',
  })
}

export function setRole(c: Asked, person: Account, role: Exclude<Role, 'admin'>): void {
  if (person.role === role) return
  // Discount and parent go whichever way the role changes, so a fresh reseller starts with
  // neither.
  Object.assign(person, { role, reseller_discount: undefined, parent_id: undefined })
  // Those directly below lose their parent, because checkParent accepts only a reseller in that
  // place. Deeper levels stay: with 7 above 8 and 8 above 9, demoting 7 frees 8, while 9 remains
  // under 8.
  if (role === 'user') for (const below of everybody()) if (below.parent_id === person.id) below.parent_id = undefined
  refresh(person)
  note(c, 'admin.user_role', {
    user: person,
    target: person.username,
    text: role === 'reseller' ? 'نماینده شد' : 'نمایندگی‌اش برداشته شد',
  })
}

/** Sends the person a private message in the name of the member of staff. */
export function write(c: Asked, me: Account, person: Account, words: string): void {
  const chat = privateChat(me.id, person.id) ?? newChat('private', { [me.id]: 'member', [person.id]: 'member' })
  post({ chat_id: chat.id, sender_id: me.id, type: 'text', text: words })
  note(c, 'admin.dm', { user: person, target: person.username, text: 'از پشتیبانی پیام گرفت' })
}

/**
 * The sign of amount gives the direction: -5000 is entered as it is, and the log says that
 * toman(5000) was taken off. Zero would be worded as a deduction, which is why the wallet route
 * refuses it first.
 */
export function adjust(c: Asked, person: Account, amount: number, why: string): void {
  enter(person, 'adjust', amount, why)
  // A deduction is announced as 0, the same signal that refresh sends; only money that came in
  // carries its sum.
  tell(person.id, 'wallet:updated', { amount: Math.max(0, amount) })
  const what = amount > 0 ? `کیف پولش ${toman(amount)} شارژ شد` : `از کیف پولش ${toman(-amount)} کم شد`
  note(c, 'wallet.admin_adjust', { user: person, target: amount, text: why ? `${what}: ${why}` : what })
}

export function close(c: Asked | undefined, person: Account): void {
  // Taken out before the fields are blanked: the old names go into closed, and the files are
  // dropped at the end.
  const { username, display_name, avatar, wallpaper } = person
  endSessionsOf(person.id)
  // Noted while the person still carries their own name, since note is handed the live object and
  // the next step overwrites it.
  note(c, 'admin.user_delete', { user: person, target: username, text: 'حسابش حذف شد' })
  // The record stays under its id and only its contents go: account 12 becomes deleted_12. The
  // closed field is what personIn and the delete route go by afterwards.
  Object.assign(person, {
    closed: { username, display_name },
    username: `deleted_${person.id}`,
    display_name: 'حسابِ حذف‌شده',
    phone: '',
    avatar: '',
    bio: '',
    wallpaper: null,
    role: 'user',
    password: undefined,
    proof: undefined,
    second_factor: undefined,
    reseller_discount: undefined,
    parent_id: undefined,
  })
  // These listeners get the account already blanked, so the old names can be read only from
  // closed.
  for (const told of onClose) told(person)
  dropFiles(avatar, wallpaper ?? undefined)
}

/**
 * Compares the objects themselves, not their ids, so both arguments must be the live accounts and
 * not copies.
 */
const notOneself = (me: Account, person: Account): void => {
  if (me === person) throw new Refusal('این کار روی حسابِ خودت ممکن نیست', 409)
}

api.post('/admin/users/:id/status', async c => {
  const me = admin(c)
  const person = personIn(c)
  const { status } = await bodyOf(c, { status: oneOf('banned', 'active') })
  notOneself(me, person)
  setBanned(c, person, status === 'banned')
  return done(c)
})

api.post('/admin/users/:id/role', async c => {
  admin(c)
  const person = personIn(c)
  const { role } = await bodyOf(c, { role: oneOf('reseller', 'user') })
  // The type of setRole only keeps anybody from being made admin; this check keeps an admin from
  // losing the role.
  if (person.role === 'admin') throw new Refusal('نقشِ مدیر از اینجا عوض نمی‌شود', 409)
  setRole(c, person, role)
  return done(c)
})

api.post('/admin/users/:id/message', async c => {
  const me = admin(c)
  const person = personIn(c)
  const { text: typed, key } = await bodyOf(c, { text: text(4000), key: repeatKey })
  const words = typed.trim()
  notOneself(me, person)
  // Checked after trimming, so a message of nothing but blanks is refused too.
  if (!words) throw new Refusal('پیام خالی است')
  // The person's id is part of the key, so the same key sent for two people stands for two
  // messages, not for a repeat.
  return c.json(
    await once(me, `message:${person.id}:${key}`, () => {
      write(c, me, person, words)
      return {}
    }),
  )
})

/** Far beyond what anybody has. */
const MOST = 1e10
/**
 * Whole numbers from -1e10 to 1e10: positive charges a wallet, negative takes from it.
 */
export const sum = telling('مبلغ حداکثر ۱۰ میلیارد تومان است', whole(-MOST, MOST))

api.post('/admin/users/:id/wallet', async c => {
  const me = admin(c)
  const person = personIn(c)
  const {
    amount,
    note: why = '',
    key,
    from,
  } = await bodyOf(c, {
    amount: sum,
    note: maybe(text(120)),
    key: text(100, 8),
    from: maybe(whole()),
  })
  if (!amount) throw new Refusal('مبلغ را بنویس')
  // The key is used without the person's id, unlike for messages. A key used again for somebody
  // else therefore comes back as a duplicate, and the comparison of first.to below catches it.
  const { duplicate, ...first } = await once(me, key, () => {
    // Nothing is awaited between this reading and adjust, so no other request can change the
    // wallet in between. Without from the comparison is skipped.
    const tx = entriesOf(person)
    // How many entries staff had seen: the balance alone doesn't tell of a gift that was spent at once.
    if (from !== undefined && from !== tx.length)
      throw new Refusal('موجودی همین حالا عوض شد — برگرد و ببینش', 409, { now: { balance: person.wallet_balance, tx } })
    adjust(c, person, amount, why.trim())
    return { amount, to: person.id, balance: person.wallet_balance }
  })
  // The sum was changed after an answer that got lost: what landed is the first one.
  if (duplicate && (first.amount !== amount || first.to !== person.id))
    throw new Refusal(
      `${toman(Math.abs(first.amount))} قبلاً ${first.amount > 0 ? 'شارژ' : 'کسر'} شده بود — برگرد و موجودی را ببین`,
      409,
    )
  // Gives the balance as it is now; on a repeat it may differ from the one stored with the first
  // answer.
  return c.json({ balance: person.wallet_balance, duplicate })
})

interface Terms {
  discount: number | undefined
  parent_id: number | undefined
}
/**
 * Used twice in one request: for the new values and, nested under from, for those the page had
 * shown. A discount is 0 to 100 in whole digits, so 7 passes, while 101 and 7.5 don't.
 */
const terms = {
  discount: maybe(value => Number(matching(/^(\d{1,2}|100)$/)(value))),
  parent_id: maybe(value => Number(matching(/^\d{1,15}$/)(value))),
}

/** Nobody may stand above themselves, not even in a circle. */
function checkParent(person: Account, parent: Account | undefined): void {
  if (!isReseller(parent)) throw new Refusal('والد باید نماینده باشد')
  // Climbs from the proposed parent to the top, where a missing parent_id ends the walk. If A
  // stands above B, putting A under B goes B, then A, and is refused. The walk ends only because
  // links already stored form no circle.
  for (let above = parent; above; above = accountOf(above.parent_id ?? 0))
    if (above === person) throw new Refusal('این نماینده خودش زیرمجموعهٔ اوست')
}

api.post('/admin/users/:id/reseller', async c => {
  admin(c)
  const person = personIn(c)
  const { from, ...now } = await bodyOf(c, { ...terms, from: maybe(fields(terms)) })
  if (!isReseller(person)) throw new Refusal('این کاربر نماینده نیست', 409)
  const before: Terms = { discount: person.reseller_discount, parent_id: person.parent_id }
  const same = (one: Terms, other: Terms): boolean =>
    one.discount === other.discount && one.parent_id === other.parent_id
  // Comes before the comparison with from, so a request repeated after it has landed succeeds
  // instead of being blamed on a colleague.
  if (same(before, now)) return done(c)
  if (from && !same(before, from))
    throw new Refusal('مدیرِ دیگری همین حالا این تنظیم را عوض کرد — برگرد و دوباره باز کن', 409)
  if (now.parent_id) checkParent(person, accountOf(now.parent_id))
  // Replaces both values together: one that is undefined in now is cleared, not kept.
  Object.assign(person, { reseller_discount: now.discount, parent_id: now.parent_id })
  refresh(person)
  note(c, 'admin.reseller_config', { user: person, target: person.username, text: 'تنظیمِ نمایندگی‌اش عوض شد' })
  return done(c)
})

api.post('/admin/users/:id/logout-all', c => {
  admin(c)
  const person = personIn(c)
  const sessions_revoked = endSessionsOf(person.id)
  note(c, 'admin.logout_all', { user: person, target: person.username, text: 'از همهٔ دستگاه‌هایش خارج شد' })
  return c.json({ sessions_revoked })
})

// Devices that are signed in stay so: they may be the last that can still open the old messages.
api.post('/admin/users/:id/reset-password', async c => {
  const me = admin(c)
  const person = personIn(c)
  const { password } = await bodyOf(c, { password: text(128) })
  // Blanks at either end don't count towards the eight, though the password is passed on as typed.
  if (password.trim().length < 8) throw new Refusal('رمز جدید حداقل ۸ کاراکتر')
  // Changing one's own password asks for more than an admin session; for others the admin check is
  // enough.
  if (person === me) await needOwner(c)
  Object.assign(person, await credential({ password }, person))
  resealed(keyOf(person.id), undefined)
  note(c, 'admin.reset_password', { user: person, target: person.username, text: 'رمزِ تازه گرفت' })
  // Whoever has lost the authenticator comes in again only through a colleague.
  if (person !== me && person.second_factor?.on) {
    delete person.second_factor
    note(c, 'auth.two_step_off', { user: person, target: person.username, text: 'ورودِ دومرحله‌ای‌اش خاموش شد' })
  }
  return done(c)
})

api.delete('/admin/users/:id', c => {
  const me = admin(c)
  // Doesn't use personIn, which would answer 404 for a closed account and so turn a harmless
  // repeat into an error.
  const person = accountOf(idIn(c))
  if (!person) throw new Refusal('این کاربر پیدا نشد', 404)
  notOneself(me, person)
  // When the request is repeated after a lost answer, the account is closed already.
  if (!person.closed) close(c, person)
  return done(c)
})
