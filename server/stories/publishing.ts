// Publishing, the row of everybody's stories, and taking one's own back.
import type { StoryElement } from '../../src/stories/types'
import { accountOf, everybody, signedIn, type Account } from '../accounts/accounts'
import { knows } from '../accounts/strangers'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, listOf, maybe, oneOf, sizeOf, text, type Check } from '../ground/checks'
import { fileAt } from '../ground/files'
import { isPlain } from '../ground/plain'
import { push } from '../ground/push'
import { note } from '../staff/log'
import { askedStory, maySeeStory } from './audience'
import { addStory, allStories, forgetStory, highlightsOf, isLive, type StoredStory } from './records'
import { groupFor, storyFor } from './story-view'

/**
 * Takes in new stories, builds the row that each viewer sees, and lets authors list and delete
 * their own. A new story passes element for each of its parts and then the checks on role, files
 * and repeats before it is stored. The row is put together anew at each request from all stories,
 * filtered by age, audience and lures, then grouped by owner and ordered. Deleting goes through
 * askedStory, which refuses a story that isn't the asker's.
 */
const wrong = (): Refusal => new Refusal('این استوری درست ساخته نشده')

/** Stored as it came. What votes and answers refer to must be whole. */
const element: Check<StoryElement> = value => {
  // The type is only assumed here; the checks below test the fields that other code relies on.
  const given = value as StoryElement | null
  if (typeof given !== 'object' || !given || sizeOf(given) > 2000) throw wrong()
  // Votes are stored as 0 or 1, so a poll must have exactly two options, neither of them blank.
  if (
    given.t === 'poll' &&
    !(
      Array.isArray(given.o) &&
      given.o.length === 2 &&
      given.o.every(option => typeof option === 'string' && option.trim())
    )
  )
    throw wrong()
  // A missing url is tested as the text "undefined" and so refused as well.
  if (given.t === 'link' && !/^https?:\/\//i.test(given.url)) throw wrong()
  // The path is needed later, to check who owns the picture and to drop its file with the story.
  if (given.t === 'img' && typeof given.p !== 'string') throw wrong()
  return given
}

api.post('/stories', async c => {
  const { me } = signedIn(c)
  const {
    notify,
    elements = [],
    ...story
  } = await bodyOf(c, {
    file_path: text(300),
    type: oneOf('image', 'video'),
    audience: oneOf('all', 'close', 'everyone'),
    elements: maybe(listOf(element, 100)),
    notify: maybe(flag),
  })
  if (story.audience === 'everyone' && me.role !== 'admin')
    throw new Refusal('فقط مدیر می‌تواند برای همهٔ کاربرها استوری بگذارد', 403)
  // Pictures inside the story must be the author's own, just like its main file; a path with no
  // file fails the same comparison.
  const files = [story.file_path, ...elements.flatMap(one => (one.t === 'img' ? one.p : []))]
  if (files.some(path => fileAt(path)?.owner !== me.id)) throw new Refusal('فایلِ این استوری پیدا نشد — دوباره بفرست')
  // Two links or pictures are fine, but a second poll or a second question is refused.
  if ((['poll', 'question'] as const).some(kind => elements.filter(one => one.t === kind).length > 1)) throw wrong()
  // Asked for again, because the answer got lost: each upload has a path of its own.
  if (allStories().some(({ owner, file_path }) => owner === me.id && file_path === story.file_path)) return done(c)
  const { id } = addStory({ ...story, owner: me.id, elements })
  if (story.audience === 'everyone') note(c, 'admin.story_all')
  // For the other audiences notify is accepted and has no effect.
  if (notify && story.audience === 'everyone') {
    for (const one of everybody())
      if (one.id !== me.id) push(one.id, { tag: `story-${id}`, title: me.display_name, body: 'استوریِ تازه گذاشت' })
  }
  return done(c)
})

api.delete('/stories/:id', c => {
  const { me, story } = askedStory(c, 'own')
  // Whoever deletes a picture doesn't want it on show as a cover either.
  for (const highlight of highlightsOf(me.id)) if (highlight.cover === story.file_path) highlight.cover = ''
  // This also takes the story out of the author's highlights, drops those left empty and gives up
  // its files, so the covers are cleared before it.
  forgetStory(story)
  return done(c)
})

/** A link from somebody whom the viewer doesn't know has no place in their row. */
function lures({ owner, audience, elements }: StoredStory, viewer: Account): boolean {
  // Being seen and being known run in opposite directions: maySeeStory asks whether the owner
  // knows the viewer, this asks whether the viewer knows the owner. The owner's account must
  // exist, which the caller checks first.
  return (
    !isPlain &&
    owner !== viewer.id &&
    audience !== 'everyone' &&
    elements.some(({ t }) => t === 'link') &&
    !knows(viewer.id, accountOf(owner)!)
  )
}

api.get('/stories', c => {
  const { me } = signedIn(c)
  const byOwner = new Map<number, StoredStory[]>()
  for (const story of allStories()) {
    if (isLive(story) && accountOf(story.owner) && maySeeStory(story, me) && !lures(story, me))
      byOwner.set(story.owner, [...(byOwner.get(story.owner) ?? []), story])
  }
  const rows = Array.from(byOwner, ([owner, stories]) => {
    // Oldest first, with the id deciding within the same second. The last one is then the newest,
    // and no group is empty, so at(-1) finds one.
    const inOrder = stories.sort((a, b) => a.created_at - b.created_at || a.id - b.id)
    const group = groupFor(me, owner, inOrder)
    // Own stories come first, then groups with something unseen, then those seen to the end, then
    // muted ones. Muting is asked first, so a muted group stays last even with new stories.
    return {
      group,
      place: owner === me.id ? 0 : group.muted ? 3 : group.all_viewed ? 2 : 1,
      newest: inOrder.at(-1)!.created_at,
    }
  })
  // Within one place, the group with the latest story leads.
  return c.json({
    story_groups: rows.sort((a, b) => a.place - b.place || b.newest - a.newest).map(({ group }) => group),
  })
})

api.get('/stories/mine', c => {
  const { me } = signedIn(c)
  // Stories past their day stay in the author's list while a highlight holds them.
  const kept = new Set(highlightsOf(me.id).flatMap(({ stories }) => stories))
  const mine = allStories().filter(story => story.owner === me.id && (isLive(story) || kept.has(story.id)))
  return c.json({
    stories: mine.sort((a, b) => b.created_at - a.created_at || b.id - a.id).map(story => storyFor(me.id, story)),
  })
})
