// People as others see them, and what everybody changes about themselves.
import { isVisible } from '../../src/core/pure/visible'
import type { User } from '../../src/core/state'
import { normSearch } from '../../src/core/text'
import { accountOf, byUsername, everybody, nameTaken, onClose, ownRecord, signedIn, type Account } from './accounts'
import { phoneNumber } from './contact-book'
import { holderOf, holdsNumber } from './number-holder'
import { needOwner } from './password'
import { api, done, Refusal } from '../ground/api'
import { base64, bodyOf, idIn, matching, maybe, text } from '../ground/checks'
import { byPublicName, chatsOf, peerIn } from '../chats/chats'
import { seconds } from '../ground/clock'
import { dropFiles, fileAt, fileIn, holds, storeFile } from '../ground/files'
import { blocks, cardOf, maySee } from './privacy'
import { tell } from '../ground/realtime'
import { table } from '../ground/state'

export type Person = User & { blocked_by_me: boolean }

export function personFor(viewer: number, person: Account): Person {
  const seen = maySee(viewer, person, 'last_seen_visibility')
  return {
    ...cardOf(viewer, person),
    public_id: person.public_id,
    role: person.role,
    ...(maySee(viewer, person, 'phone_visibility') &&
      (viewer === person.id || holdsNumber(person)) && { phone: person.phone }),
    bio: maySee(viewer, person, 'bio_visibility') ? person.bio : '',
    last_seen: seen ? person.last_seen : 0,
    last_seen_hidden: !seen,
    blocked_by_me: blocks(viewer, person.id),
  }
}

function person(id: number): Account {
  const account = accountOf(id)
  if (!account) throw new Refusal('این کاربر پیدا نشد', 404)
  return account
}

export function searchPeople(viewer: number, words: string): Account[] {
  const sought = normSearch(words.trim().replace(/^@/, ''))
  if (!sought) return []
  const exact = byUsername(sought)
  const others = everybody().filter(
    one =>
      one.id !== viewer &&
      one !== exact &&
      (normSearch(one.username).startsWith(sought) || normSearch(one.display_name).includes(sought)),
  )
  return [...(exact ? [exact] : []), ...others].slice(0, 20)
}

api.get('/users/search', c => {
  const { me } = signedIn(c)
  return c.json({ users: searchPeople(me.id, c.req.query('q') ?? '').map(one => personFor(me.id, one)) })
})

api.get('/users/:id', c => c.json({ user: personFor(signedIn(c).me.id, person(idIn(c))) }))

/** Whoever may not see somebody's number doesn't find them by it either. */
export function isFoundByPhone(viewer: number, person: Account, typed: string): boolean {
  return holderOf(phoneNumber(typed)) === person && maySee(viewer, person, 'phone_visibility')
}

/** What somebody changes on one device stands on their others too, and their name and picture in the lists of those who have a chat with them. */
function tellChanged(me: Account): void {
  const { id, display_name, bio, username, phone, avatar } = me
  tell(id, 'me:updated', { display_name, bio, username, phone, avatar })
  for (const chat of chatsOf(id)) {
    const peer = peerIn(chat, id)
    if (!peer) continue
    const seen = cardOf(peer.id, me)
    tell(peer.id, 'chat:updated', { chat_id: chat.id, title: seen.display_name, avatar: seen.avatar })
  }
}

api.patch('/me', async c => {
  const { me } = signedIn(c)
  const given = await bodyOf(c, {
    display_name: text(200),
    bio: text(1000),
    username: maybe(text(100)),
    phone: maybe(text(40)),
    auth: maybe(base64(32)),
  })
  const display_name = given.display_name.trim()
  const username = given.username ?? me.username
  const phone = phoneNumber(given.phone ?? me.phone)
  const wrong =
    !isVisible(display_name) || display_name.length > 64
      ? 'نام نمایشی را وارد کن — حداکثر ۶۴ حرف'
      : given.bio.length > 200
        ? 'بیو حداکثر ۲۰۰ حرف'
        : !/^[A-Za-z0-9_]{3,32}$/.test(username)
          ? 'نام کاربری فقط حروفِ انگلیسی، عدد و _ می‌گیرد — بین ۳ تا ۳۲ حرف'
          : !/^\+\d{7,18}$/.test(phone) && 'شمارهٔ موبایل درست نیست'
  if (wrong) throw new Refusal(wrong)
  const needFree = (): void => {
    if ((byUsername(username) ?? me) !== me || byPublicName(username)) throw nameTaken()
  }
  needFree()
  // Under a name that they don't know its owner never signs in again.
  if (phone !== me.phone || username !== me.username) await needOwner(c, given.auth)
  // Somebody else may have taken it meanwhile.
  needFree()
  Object.assign(me, {
    display_name,
    bio: given.bio.trim(),
    username,
    phone,
    ...(phone !== me.phone && { phone_since: seconds() }),
  })
  tellChanged(me)
  return c.json({ user: ownRecord(me) })
})

api.patch('/me/wallpaper', async c => {
  const { me } = signedIn(c)
  const { wallpaper = null } = await bodyOf(c, { wallpaper: maybe(matching(/^(preset:\w+|\/uploads\/[\w.-]+)$/)) })
  if (wallpaper?.startsWith('/') && fileAt(wallpaper)?.owner !== me.id) throw new Refusal('این عکس پیدا نشد', 404)
  const before = me.wallpaper ?? undefined
  me.wallpaper = wallpaper
  dropFiles(before)
  return done(c)
})

interface Photo {
  id: number
  file_path: string
  at: number
}
const photos = table('photos', () => ({ last: 0, of: {} as Record<number, Photo[]> }))

/** Newest first; the first one is the avatar. */
export function addPhoto(owner: Account, file_path: string): void {
  photos.of[owner.id] = [{ id: ++photos.last, file_path, at: seconds() }, ...(photos.of[owner.id] ?? [])]
  owner.avatar = file_path
}

onClose.push(({ id }) => {
  const paths = (photos.of[id] ?? []).map(({ file_path }) => file_path)
  delete photos.of[id]
  dropFiles(...paths)
})

api.get('/users/:id/photos', c => {
  const { me } = signedIn(c)
  const owner = person(idIn(c))
  const shown = maySee(me.id, owner, 'profile_photo_visibility') ? (photos.of[owner.id] ?? []) : []
  return c.json({ photos: shown.map(({ id, file_path }) => ({ id, file_path })) })
})

/** Pictures that browsers show: an avatar is never a page or a drawing with a life of its own. The one that is there already stays. */
export async function pictureIn(file: File, owner: number, before?: string): Promise<string> {
  if (!/^image\/(jpeg|png|webp|gif|heic)$/.test(file.type)) throw new Refusal('این فایل عکس نیست')
  if (before && (await holds(before, file))) return before
  return (await storeFile(owner, file)).file_path
}

api.post('/me/photos', async c => {
  const { me } = signedIn(c)
  const picture = await pictureIn(await fileIn(c), me.id, me.avatar)
  if (picture !== me.avatar) addPhoto(me, picture)
  tellChanged(me)
  return c.json({ avatar: me.avatar })
})

api.delete('/me/photos/:id', c => {
  const { me } = signedIn(c)
  const id = idIn(c)
  const before = photos.of[me.id] ?? []
  photos.of[me.id] = before.filter(photo => photo.id !== id)
  me.avatar = photos.of[me.id]![0]?.file_path ?? ''
  tellChanged(me)
  dropFiles(before.find(photo => photo.id === id)?.file_path)
  return c.json({ avatar: me.avatar })
})
