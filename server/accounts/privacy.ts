// Who may see what of whom, and who has blocked whom.
import { accountOf, signedIn, type Account } from './accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, id, idIn, oneOf } from '../ground/checks'
import { acquainted } from '../chats/chats'
import { hasContact, inBooks } from './contact-book'
import { onlineNow, tell } from '../ground/realtime'
import { privacy, USUAL, type Field } from './privacy-choices'
import { note } from '../staff/log'

export function blocks(who: number, whom: number): boolean {
  return !!privacy.blocks[who]?.includes(whom)
}

/** One of them has blocked the other. */
export const isApart = (one: number, other: number): boolean => blocks(one, other) || blocks(other, one)

export function maySee(viewer: number, person: Account, what: Field): boolean {
  if (viewer === person.id) return true
  if (blocks(person.id, viewer)) return false
  const audience = privacy.choices[person.id]?.[what] ?? USUAL[what]
  const viewing = accountOf(viewer)
  return audience === 'everybody' || (audience === 'contacts' && !!viewing && hasContact(person.id, viewing))
}

export type Card = Pick<Account, 'id' | 'display_name' | 'username' | 'avatar'>
/** A person in a list, as far as the one who reads it may see them. */
export function cardOf(viewer: number, person: Account): Card {
  const { id, display_name, username, avatar } = person
  return { id, display_name, username, avatar: maySee(viewer, person, 'profile_photo_visibility') ? avatar : '' }
}

/** Whoever is there now and knows somebody, from a chat or by their number. */
export function knowing(person: Account): number[] {
  const known = new Set(acquainted(person.id))
  const hasThem = inBooks(person)
  return onlineNow().filter(id => id !== person.id && (known.has(id) || hasThem(id)))
}

/** From now on they don't see who comes and goes, so what they saw last must not stay. */
function vanish(who: number, viewers: number | number[]): void {
  tell(viewers, 'presence', { user_id: who, online: false, last_seen: 0 })
}

const audience = oneOf('everybody', 'contacts', 'nobody')

api.patch('/me/privacy', async c => {
  const { me } = signedIn(c)
  const user = await bodyOf(c, {
    phone_visibility: audience,
    last_seen_visibility: audience,
    profile_photo_visibility: audience,
    bio_visibility: audience,
    forward_visibility: audience,
  })
  const sees = (viewer: number): boolean => maySee(viewer, me, 'last_seen_visibility')
  const before = knowing(me).filter(sees)
  privacy.choices[me.id] = user
  note(c, 'privacy.update', { user: me, text: 'تنظیماتِ حریم خصوصی‌اش را عوض کرد' })
  vanish(
    me.id,
    before.filter(viewer => !sees(viewer)),
  )
  return c.json({ user })
})

api.get('/blocks', c => {
  const { me } = signedIn(c)
  return c.json({
    blocks: (privacy.blocks[me.id] ?? []).flatMap(id => accountOf(id) ?? []).map(person => cardOf(me.id, person)),
  })
})

api.post('/blocks', async c => {
  const { me } = signedIn(c)
  const { user_id } = await bodyOf(c, { user_id: id })
  const person = accountOf(user_id)
  if (!person || user_id === me.id) throw new Refusal('این کاربر پیدا نشد', 404)
  if (!blocks(me.id, user_id)) {
    ;(privacy.blocks[me.id] ??= []).push(user_id)
    note(c, 'user.block', { user: me, target: person.username, text: `${person.display_name} را مسدود کرد` })
    if (knowing(me).includes(user_id)) vanish(me.id, user_id)
  }
  return done(c)
})

api.delete('/blocks/:id', c => {
  const { me } = signedIn(c)
  const whom = idIn(c)
  const person = accountOf(whom)
  if (person && blocks(me.id, whom))
    note(c, 'user.unblock', { user: me, target: person.username, text: `${person.display_name} را از مسدودی درآورد` })
  privacy.blocks[me.id] = (privacy.blocks[me.id] ?? []).filter(id => id !== whom)
  return done(c)
})
