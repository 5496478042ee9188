// What the people of the demo world have shared today: every kind of story, and everything that can lie on one.
import { readFile } from 'node:fs/promises'
import type { StoryElement } from '../../src/stories/types'
import { encryptFor } from '../../src/accounts/sealing/envelope'
import { importPublic } from '../../src/core/pure/open-sealed'
import { byUsername, type Account } from '../accounts/accounts'
import { keyOf } from '../accounts/keys'
import { seconds } from '../ground/clock'
import { storeFile } from '../ground/files'
import { setCloseFriends } from '../stories/audience'
import {
  addAnswer,
  addHighlight,
  addStory,
  allStories,
  highlightsOf,
  isLive,
  type NewStory,
  type StoredStory,
} from '../stories/records'
import { landscape, penStroke, type Scene } from './drawn-files'

const person = (username: string): Account => byUsername(username)!

async function file(by: Account, name: string, bytes: Buffer): Promise<string> {
  return (await storeFile(by.id, new File([new Uint8Array(bytes)], name))).file_path
}

const drawn = new Map<Scene, Buffer>()
function view(scene: Scene): Buffer {
  const picture = drawn.get(scene) ?? landscape(scene, 360, 640)
  drawn.set(scene, picture)
  return picture
}

async function photo(
  by: string,
  scene: Scene,
  minutes: number,
  elements: StoryElement[] = [],
  more: Partial<NewStory> = {},
): Promise<StoredStory> {
  const owner = person(by)
  return addStory({
    owner: owner.id,
    type: 'image',
    file_path: await file(owner, 'story.png', view(scene)),
    created_at: seconds() - minutes * 60,
    elements,
    ...more,
  })
}

/** On a video, words and pictures are elements too: nothing is burnt into it. */
async function clip(by: string, minutes: number): Promise<StoredStory> {
  const owner = person(by)
  const alex = person('alex')
  return addStory({
    owner: owner.id,
    type: 'video',
    created_at: seconds() - minutes * 60,
    caption: 'باد نمی‌گذارد حرف بزنم 😅',
    file_path: await file(owner, 'clip.webm', await readFile(new URL('demo-clip.webm', import.meta.url))),
    elements: [
      { t: 'img', p: await file(owner, 'layer.png', penStroke()), x: 0.5, y: 0.5, w: 1, h: 1, s: 1, r: 0 },
      {
        t: 'text',
        text: 'صبح بخیر از پناهگاه',
        color: '#ffffff',
        font: 'sans',
        bg: 'soft',
        align: 'center',
        size: 30,
        x: 0.5,
        y: 0.2,
      },
      {
        t: 'text',
        text: 'باد: ۴۰ کیلومتر',
        color: '#f5c518',
        font: 'mono',
        bg: 'solid',
        align: 'center',
        size: 20,
        x: 0.5,
        y: 0.3,
        r: -4,
      },
      {
        t: 'text',
        text: 'بی‌نظیر',
        color: '#22d3ee',
        font: 'hand',
        bg: 'none',
        align: 'center',
        size: 40,
        x: 0.3,
        y: 0.44,
        r: -10,
      },
      {
        t: 'text',
        text: 'و آرام…',
        color: '#ffffff',
        font: 'serif',
        bg: 'none',
        align: 'center',
        size: 26,
        x: 0.66,
        y: 0.5,
      },
      { t: 'emoji', e: '🏔', x: 0.78, y: 0.41, s: 1.2, r: 12 },
      { t: 'clock', label: '۰۶:۴۲', st: 0, x: 0.5, y: 0.6 },
      { t: 'mention', uid: alex.id, un: alex.username, name: alex.display_name, x: 0.5, y: 0.7 },
    ],
  })
}

/** Sealed for the author alone, as the device of the one who answers does it. */
async function answer(story: StoredStory, el: number, by: string, words: string): Promise<void> {
  const { body, keys } = await encryptFor(words, [
    { userId: story.owner, pubKey: await importPublic(keyOf(story.owner).pub!) },
  ])
  addAnswer(story, { el, user_id: person(by).id, created_at: seconds() - 600, body, key: keys[0]!.payload })
}

/** A row without a single story gets a new day. */
export async function fillStories(): Promise<void> {
  if (allStories().some(isLive)) return
  const [sara, reza, mina, alex] = ['sara', 'reza', 'mina', 'alex'].map(person) as [Account, Account, Account, Account]
  setCloseFriends(mina.id, [sara.id])

  await photo(
    'reza',
    'snow',
    130,
    [
      { t: 'poll', q: 'جمعهٔ بعد هم برویم؟', o: ['حتماً می‌آیم', 'خسته‌ام 😴'], x: 0.5, y: 0.42 },
      { t: 'link', url: 'https://example.org/tochal', label: 'نقشهٔ مسیر', x: 0.5, y: 0.57, r: -4 },
    ],
    {
      votes: { 0: { [mina.id]: 0, [alex.id]: 1 } },
      views: { [mina.id]: { at: seconds() - 3000 }, [alex.id]: { at: seconds() - 2000 } },
    },
  )
  await clip('reza', 95)

  addStory({
    owner: mina.id,
    type: 'text',
    caption: 'آدم‌ها شبیه خانه‌هایشان می‌شوند، نه برعکس.',
    bg_color: 'linear-gradient(135deg,#9b5cf6,#6366f1)',
    created_at: seconds() - 300 * 60,
  })
  await photo('mina', 'dusk', 40, [{ t: 'question', q: 'چای یا قهوه؟ دلیلت را هم بگو', c: 0, x: 0.5, y: 0.7 }], {
    audience: 'close',
  })

  await photo(
    'alex',
    'noon',
    500,
    [{ t: 'mention', uid: mina.id, un: mina.username, name: mina.display_name, x: 0.5, y: 0.75 }],
    { views: { [sara.id]: { at: seconds() - 9000 } } },
  )
  await photo('admin', 'dawn', 200, [], { audience: 'everyone', caption: 'نسخهٔ تازه آماده است: استوری‌ها رسیدند ✨' })

  const own = await photo(
    'sara',
    'dawn',
    170,
    [
      { t: 'poll', q: 'امروز عصر؟', o: ['هستم', 'نه'], x: 0.5, y: 0.28 },
      { t: 'question', q: 'از من بپرس', c: 2, x: 0.5, y: 0.68 },
    ],
    {
      views: {
        [reza.id]: { at: seconds() - 5000, emoji: '🔥' },
        [mina.id]: { at: seconds() - 3600, emoji: '❤️' },
        [alex.id]: { at: seconds() - 700 },
      },
      votes: { 0: { [reza.id]: 0, [mina.id]: 0, [alex.id]: 1 } },
    },
  )
  await answer(own, 1, 'mina', 'این عکس را کجا گرفتی؟')
  await answer(own, 1, 'alex', 'How do you say "sunrise"?')
  if (!highlightsOf(sara.id).length)
    addHighlight(sara.id, {
      title: 'کوه',
      cover: own.file_path,
      bg: 'linear-gradient(135deg,#3390ec,#5b6ef5)',
      stories: [own.id],
    })
}
