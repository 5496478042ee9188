// Stories that somebody keeps on their profile, seen by the same people who may see the stories.
import { accountOf, signedIn, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, id, idIn, listOf, maybe, text, type Check } from '../ground/checks'
import { fileAt } from '../ground/files'
import { maySeeStory } from './audience'
import {
  addHighlight,
  highlightAt,
  highlightsOf,
  setHighlights,
  storyOf,
  type StoredHighlight,
  type StoredStory,
} from './records'
import { groupFor } from './story-view'

/**
 * Lets people gather their stories into highlights and shows these to others. What a viewer gets
 * goes through seenIn, which asks about each story anew, so a highlight has no audience of its own
 * and vanishes for whoever may see none of it. Changes to a single highlight begin with mine,
 * which finds only the asker's own, and end in setHighlights, which drops emptied highlights and
 * lets go of stories past their day that no highlight keeps.
 */
const GROUNDS = [
  'linear-gradient(135deg,#3390ec,#5b6ef5)',
  'linear-gradient(135deg,#9b5cf6,#6366f1)',
  'linear-gradient(135deg,#16a34a,#0ea5a4)',
]
/**
 * Both the most highlights a person may have and, in the order route, the place behind all listed
 * ones.
 */
const MOST = 50

const gone = (): Refusal => new Refusal('این هایلایت دیگر نیست', 404)

/**
 * Ids whose story is gone are passed over. Age isn't asked about, since a highlight keeps stories
 * beyond their day.
 */
function seenIn({ stories }: StoredHighlight, viewer: Account): StoredStory[] {
  return stories.flatMap(id => storyOf(id) ?? []).filter(story => maySeeStory(story, viewer))
}

api.get('/users/:id/highlights', c => {
  const { me } = signedIn(c)
  const owner = accountOf(idIn(c))
  if (!owner) throw new Refusal('این کاربر پیدا نشد', 404)
  // A highlight with nothing to see is left out whole, so its title and cover don't show either.
  const shown = highlightsOf(owner.id).filter(highlight => seenIn(highlight, me).length)
  return c.json({ highlights: shown.map(({ id, title, cover, bg }) => ({ id, title, cover, bg })) })
})

api.get('/highlights', c => {
  const { me } = signedIn(c)
  return c.json({
    highlights: highlightsOf(me.id).map(({ stories, ...highlight }) => ({ ...highlight, count: stories.length })),
  })
})

api.get('/highlights/:id', c => {
  const { me } = signedIn(c)
  const found = highlightAt(idIn(c))
  // A highlight that doesn't exist and one whose stories are all hidden get the same refusal, so
  // the answer doesn't tell them apart.
  const stories = found ? seenIn(found.highlight, me) : []
  if (!found || !stories.length) throw gone()
  const { id, title } = found.highlight
  return c.json({ highlight: { id, title }, group: groupFor(me, found.owner, stories) })
})

const title = (given: string): string => {
  const name = given.trim()
  if (!name) throw new Refusal('نامِ هایلایت را بنویس')
  return name
}

/** A cover is the owner's own picture. */
function coverOf(me: Account, path = ''): string {
  if (path && fileAt(path)?.owner !== me.id) throw new Refusal('این عکس پیدا نشد', 404)
  return path
}

function ownStory(me: Account, id: number): number {
  if (storyOf(id)?.owner !== me.id) throw new Refusal('این استوری دیگر نیست', 404)
  return id
}

/** One of the asker's own highlights; refuses any other. */
function mine(c: Asked): { me: Account; highlight: StoredHighlight } {
  const { me } = signedIn(c)
  const id = idIn(c)
  const highlight = highlightsOf(me.id).find(one => one.id === id)
  if (!highlight) throw gone()
  return { me, highlight }
}
/**
 * Puts a changed copy in the list and leaves the old object as it was: setHighlights compares with
 * the earlier list to find the stories and covers to release, and a change in place would hide
 * them from it.
 */
const change = (me: Account, { id }: StoredHighlight, fields: Partial<StoredHighlight>): void =>
  setHighlights(
    me.id,
    highlightsOf(me.id).map(one => (one.id === id ? { ...one, ...fields } : one)),
  )

api.post('/highlights', async c => {
  const { me } = signedIn(c)
  const given = await bodyOf(c, {
    title: text(24),
    cover: maybe(text(300)),
    story_ids: maybe(listOf(id, 100)),
    story_id: maybe(id),
  })
  // story_id counts only when story_ids is left out. Repeats fall away: [5, 5, 8] becomes [5, 8].
  const stories = [...new Set(given.story_ids ?? (given.story_id ? [given.story_id] : []))].map(one =>
    ownStory(me, one),
  )
  if (!stories.length) throw new Refusal('اول یک استوری انتخاب کن')
  if (highlightsOf(me.id).length >= MOST) throw new Refusal('هایلایت‌هایت پر شده — اول یکی را حذف کن')
  // Title and cover are checked while the argument is built, so a refusal stores nothing. Grounds
  // take turns: with four highlights already there, 4 % 3 gives the second.
  addHighlight(me.id, {
    title: title(given.title),
    cover: coverOf(me, given.cover),
    bg: GROUNDS[highlightsOf(me.id).length % GROUNDS.length]!,
    stories,
  })
  return done(c)
})

api.post('/highlights/order', async c => {
  const { me } = signedIn(c)
  const { ids } = await bodyOf(c, { ids: listOf(id, MOST) })
  // A highlight that was made on another device meanwhile stands at the end.
  const place = ({ id }: StoredHighlight): number => (ids.includes(id) ? ids.indexOf(id) : MOST)
  // For ids [7, 3] and a list of 3, 5, 7 the places are 1, 50 and 0, which gives 7, 3, 5. Unlisted
  // ones keep their order among themselves.
  setHighlights(
    me.id,
    highlightsOf(me.id).toSorted((a, b) => place(a) - place(b)),
  )
  return done(c)
})

api.post('/highlights/:id/items', async c => {
  const { me, highlight } = mine(c)
  const { story_id } = await bodyOf(c, { story_id: id })
  // Adding a story that is already in leaves it at its place.
  change(me, highlight, { stories: [...new Set([...highlight.stories, ownStory(me, story_id)])] })
  return done(c)
})

api.delete('/highlights/:id/items/:story', c => {
  const { me, highlight } = mine(c)
  const story = idIn(c, 'story')
  // Taking out the last story removes the highlight too, through setHighlights.
  change(me, highlight, { stories: highlight.stories.filter(one => one !== story) })
  return done(c)
})

/**
 * Only a field left out becomes undefined; any other value, even an empty text, goes to the check.
 */
const maybeEmpty =
  (most: number): Check<string | undefined> =>
  value =>
    value === undefined ? undefined : text(most)(value)

api.patch('/highlights/:id', async c => {
  const { me, highlight } = mine(c)
  const given = await bodyOf(c, { title: maybeEmpty(24), cover: maybeEmpty(300) })
  // Compared with undefined and not by truth, so that an empty cover can take the old one away.
  change(me, highlight, {
    ...(given.title !== undefined && { title: title(given.title) }),
    ...(given.cover !== undefined && { cover: coverOf(me, given.cover) }),
  })
  return done(c)
})

api.delete('/highlights/:id', c => {
  const { me, highlight } = mine(c)
  setHighlights(
    me.id,
    highlightsOf(me.id).filter(one => one !== highlight),
  )
  return done(c)
})
