// Lets the people of the demo world talk: sealed with their real keys, as their own devices would have done it.
import { readFile } from 'node:fs/promises'
import { encryptFileBytes } from '../../src/accounts/sealing/file-seal'
import { byUsername, type Account } from '../accounts/accounts'
import { sealFor, type Seal } from '../chats/bulk-seal'
import { addMember, FOREVER, membersOf, newChat, SAVED, type Chat } from '../chats/chats'
import { seconds } from '../ground/clock'
import { addContacts } from '../accounts/contact-book'
import { TALKS, type Line, type Talk } from './demo-talk'
import { barsOf, landscape, murmur, tune, type Scene } from './drawn-files'
import { storeFile } from '../ground/files'
import { storeMessage, type StoredMessage } from '../chats/message-records'
import { addPhoto } from '../accounts/people'
import { change } from '../ground/settings'

/**
 * Turns the scripted talks into chats and messages, then sets how far each member has read and
 * gives the people faces and contacts. `fillChats` makes all the chats first, prepares one seal
 * for each chat that isn't a channel, and then stores the lines of all chats in a single pass by
 * time. The ids it collects for each chat serve replies during that pass and read marks after it.
 * Accounts are found by username and have to exist already, since a name that isn't found is not
 * handled.
 */
const person = (username: string): Account => byUsername(username)!
/**
 * The script names people, while stored votes and reactions are keyed by account id, so the keys
 * are swapped and the values kept.
 */
const byId = <T>(of: Record<string, T>): Record<number, T> =>
  Object.fromEntries(Object.entries(of).map(([name, value]) => [person(name).id, value]))

type Content = Pick<StoredMessage, 'type' | 'text'> & Partial<StoredMessage>

interface Media {
  type: Content['type']
  name: string
  bytes: Uint8Array<ArrayBuffer>
  more?: Partial<StoredMessage>
}

/** The same view is sent more than once, and drawing it takes its time. */
const views = new Map<string, Buffer>()
function view(scene: Scene, width = 480, height = 360): Buffer {
  const name = `${scene} ${width}`
  const drawn = views.get(name) ?? landscape(scene, width, height)
  views.set(name, drawn)
  return drawn
}

/**
 * Copies the data into an array with its own buffer, so a cached picture is not shared with
 * whoever gets the result. Strings become UTF-8. The cast just satisfies the types; a byte array
 * passes through `Buffer.from` as well.
 */
const bytes = (data: Uint8Array | string): Uint8Array<ArrayBuffer> => new Uint8Array(Buffer.from(data as string))

/**
 * The first kind found wins, and a line with none gives undefined, which sends `contentOf` on to
 * the other kinds. A voice line holds its length in seconds, and that one number makes the sound,
 * the duration and the bars, so they agree.
 */
async function mediaOf({ photo, clip, voice, song, paper }: Line): Promise<Media | undefined> {
  if (photo) return { type: 'image', name: `${photo}.png`, bytes: bytes(view(photo)), more: { w: 480, h: 360 } }
  if (clip)
    return {
      type: clip,
      name: 'clip.webm',
      bytes: bytes(await readFile(new URL('demo-clip.webm', import.meta.url))),
      more: { duration: 12, w: 320, h: 240 },
    }
  if (voice)
    return {
      type: 'voice',
      name: 'voice.wav',
      bytes: bytes(murmur(voice)),
      more: { duration: voice, waveform: barsOf(voice) },
    }
  if (song) return { type: 'file', name: song, bytes: bytes(tune()) }
  return paper && { type: 'file', name: paper.name, bytes: bytes(paper.words) }
}

/** A file as it goes out: open in a channel, else sealed, with its key and its name inside the message. */
async function sendFile(
  by: Account,
  { type, name, bytes, more }: Media,
  caption: string,
  seal?: Seal,
): Promise<Content> {
  // Without a seal the caption, the file's name and its sizes are stored in the open.
  if (!seal) return { type, text: caption, ...(await storeFile(by.id, new File([bytes], name))), ...more }
  // The file gets its own key, and that key travels inside the sealed text with the caption, name,
  // sizes and waveform. The stored file is called just `file`, so its name doesn't give away what
  // the sealed text hides. Duration alone stays readable on the message. Sizes that are undefined
  // drop out of the JSON.
  const { cipher, fk, fiv } = await encryptFileBytes(bytes)
  const { w, h, waveform } = more ?? {}
  return {
    type,
    ...(await seal(JSON.stringify({ fk, fiv, cap: caption, name, w, h, wf: waveform }))),
    ...(await storeFile(by.id, new File([cipher], 'file'))),
    duration: more?.duration,
  }
}

/**
 * Media comes first and takes `say` as its caption. Stickers, gifs and calls are stored unsealed
 * even in a sealed chat; polls, places, contacts and plain text go through `words`.
 */
async function contentOf(line: Line, seal?: Seal): Promise<Content> {
  const { say = '', sticker, gif, place, card, call, poll } = line
  const media = await mediaOf(line)
  if (media) return sendFile(person(line.by), media, say, seal)
  if (sticker) return { type: 'sticker', text: '', file_path: `/stickers/${sticker}.svg` }
  if (gif) return { type: 'image', text: '', file_path: `/gifs/${gif}.svg` }
  if (call) return { type: 'call', text: call.how, duration: call.seconds }
  const words = async (text: string): Promise<{ text: string }> => (seal ? seal(text) : { text })
  if (poll) {
    const { options, multiple = false, votes } = poll
    // In a sealed chat the question and options are inside the sealed text, and the open poll
    // keeps an empty question and bare numbers: tea and coffee become 1 and 2. The number of
    // options is unchanged, so votes still have something to refer to.
    return {
      type: 'poll',
      ...(await words(seal ? JSON.stringify({ q: say, o: options }) : `📊 ${say}`)),
      poll: {
        question: seal ? '' : say,
        options: seal ? options.map((_, index) => String(index + 1)) : options,
        multiple,
        votes: byId(votes),
      },
    }
  }
  if (place) return { type: 'location', ...(await words(place)) }
  if (card)
    return {
      type: 'contact',
      ...(await words(JSON.stringify({ name: say, user_id: person(card).id, username: card }))),
    }
  return { type: 'text', ...(await words(say)) }
}

async function makeChat(talk: Talk): Promise<Chat> {
  const [maker, ...others] = talk.people.map(person)
  // Channels count as groups here: the first person named becomes the owner. In other chats that
  // person is a plain member.
  const group = talk.type === 'group' || talk.type === 'channel'
  const chat = newChat(
    talk.type,
    { [maker!.id]: group ? 'owner' : 'member' },
    {
      title: talk.title ?? (talk.type === 'saved' ? SAVED : ''),
      description: talk.description ?? '',
      username: talk.username ?? '',
      is_public: !!talk.username,
      ...(talk.photo && {
        avatar: (await storeFile(maker!.id, new File([bytes(view(talk.photo, 240, 240))], 'photo.png'))).file_path,
      }),
    },
  )
  // Added one by one after the chat exists; `fillChats` relies on all of them being in before it
  // prepares the seal.
  for (const one of others) addMember(chat, one.id, talk.admins?.includes(one.username) ? 'admin' : 'member')
  return chat
}

interface Written {
  chat: Chat
  talk: Talk
  line: Line
  at: number
}

/** Every line of every chat with its time: numbers must rise with the time over all chats. */
function inOrder(talks: { chat: Chat; talk: Talk }[]): Written[] {
  return talks
    .flatMap(({ chat, talk }) => {
      // Works backwards from the last line, which was said `ended` minutes ago. `after` is the gap
      // before a line, so it is subtracted once that line has its time. With `ended` 10 and a last
      // line with `after` 5, the last line is 10 minutes old and the one before it 15. A missing
      // gap counts as one minute.
      let at = seconds() - talk.ended * 60
      return talk.lines.toReversed().map(line => {
        const written = { chat, talk, line, at }
        at -= (line.after ?? 1) * 60
        return written
      })
    })
    .sort((a, b) => a.at - b.at)
}

export async function fillChats(): Promise<void> {
  const talks = await Promise.all(TALKS.map(async talk => ({ talk, chat: await makeChat(talk) })))
  // A seal is made for the members of a chat, so this has to wait until the chats are complete.
  // Channels get undefined, which makes `contentOf` write in the open.
  const seals = new Map(
    await Promise.all(
      talks.map(
        async ({ chat }) => [chat, chat.type === 'channel' ? undefined : await sealFor(membersOf(chat))] as const,
      ),
    ),
  )
  const told = new Map<Chat, number[]>()
  // Each line is awaited before the next is begun. Storing them side by side would let a slow file
  // fall behind later lines and break the order of the ids.
  for (const { chat, talk, line, at } of inOrder(talks)) {
    const ids = told.get(chat) ?? []
    const by = person(line.by)
    // A group opens with a notice one minute before its first line. Its id is not remembered, so
    // replies and unread counts go by scripted lines alone.
    if (!ids.length && talk.type === 'group') {
      storeMessage({
        chat_id: chat.id,
        sender_id: person(talk.people[0]!).id,
        created_at: at - 60,
        type: 'service',
        text: JSON.stringify({ k: 'create', title: talk.title }),
      })
    }
    // `to` counts back within the same chat, where 1 means the line just before, because this
    // line's own id isn't in the list yet.
    const { id } = storeMessage({
      ...(await contentOf(line, seals.get(chat))),
      chat_id: chat.id,
      sender_id: by.id,
      created_at: at,
      reply_to: line.to && ids.at(-line.to),
      reactions: line.likes && byId(line.likes),
      edited_at: line.edited && at + 40,
      pinned_at: line.pinned && at,
      view_ttl: line.once && -1,
    })
    told.set(chat, [...ids, id])
  }
  // Needs the complete list of ids. A talk without a line would have no list here and would fail.
  for (const { talk, chat } of talks) settle(talk, chat, told.get(chat)!)
  await settlePeople()
}

/** How far everybody has read, and what they did with the chat. */
function settle(talk: Talk, chat: Chat, ids: number[]): void {
  for (const name of talk.people) {
    const mine = chat.members[person(name).id]!
    mine.delivered = ids.at(-1)!
    // With ids 11 to 14 and two unread, the mark falls on 12. If more is unread than was written,
    // the lookup finds nothing and the mark is 0.
    mine.read = ids.at(-1 - (talk.unread?.[name] ?? 0)) ?? 0
    if (talk.pinnedBy?.includes(name)) mine.pinned_at = 1
    if (talk.mutedBy?.includes(name)) mine.muted_until = FOREVER
  }
}

const FACES = { sara: 'dawn', reza: 'snow', reseller: 'noon' } as const

async function settlePeople(): Promise<void> {
  for (const [name, scene] of Object.entries(FACES)) {
    const owner = person(name)
    addPhoto(owner, (await storeFile(owner.id, new File([bytes(view(scene, 240, 240))], 'photo.png'))).file_path)
  }
  const known = ['sara', 'reza', 'mina', 'alex', 'admin'].map(person)
  // Each of the five knows the other four, but not themselves.
  for (const owner of known)
    addContacts(
      owner.id,
      known.filter(one => one !== owner).map(one => ({ name: one.display_name, phone: one.phone })),
    )
  addContacts(
    person('sara').id,
    ['مامان', 'بابا', 'دکتر شفیعی', 'خاله مهری'].map((name, index) => ({ name, phone: `+98912555000${index}` })),
  )
  change({
    link_previews: JSON.stringify({
      'https://example.org/tochal': {
        site: 'example.org',
        title: 'توچال از مسیر شیرپلا',
        description: 'زمان، شیب، چشمه‌ها و پناهگاه‌های راه',
      },
    }),
  })
}
