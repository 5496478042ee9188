// Who sees whose stories, and what everybody has chosen about that: close friends, and people put to the end of the row.
import { accountOf, signedIn, type Account } from '../accounts/accounts'
import { blocks, cardOf } from '../accounts/privacy'
import { knows } from '../accounts/strangers'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, id, idIn, listOf } from '../ground/checks'
import { table } from '../ground/state'
import { allStories, storyOf, type StoredStory } from './records'

const choices = table('story_choices', () => ({
  close: {} as Record<number, number[]>,
  muted: {} as Record<number, number[]>,
}))

export function hasMuted(who: number, whom: number): boolean {
  return !!choices.muted[who]?.includes(whom)
}
export function setCloseFriends(of: number, people: number[]): void {
  choices.close[of] = people
}

export function maySeeStory({ owner, audience }: StoredStory, viewer: Account): boolean {
  if (owner === viewer.id) return true
  if (blocks(owner, viewer.id) || blocks(viewer.id, owner)) return false
  return (
    audience === 'everyone' ||
    (audience === 'close' ? !!choices.close[owner]?.includes(viewer.id) : knows(owner, viewer))
  )
}

/** A story whose picture or video is this file, if the person may see one. */
export function storyWithFile(viewer: Account, path?: string): StoredStory | undefined {
  return path ? allStories().find(story => story.file_path === path && maySeeStory(story, viewer)) : undefined
}

/** The story in the path; one that the asker may not see is as good as none. */
export function askedStory(c: Asked, whose: 'own' | 'others' | 'any' = 'any'): { me: Account; story: StoredStory } {
  const { me } = signedIn(c)
  const story = storyOf(idIn(c))
  const own = story?.owner === me.id
  if (!story || !maySeeStory(story, me) || (whose !== 'any' && own !== (whose === 'own')))
    throw new Refusal('این استوری دیگر نیست', 404)
  return { me, story }
}

api.get('/stories/close-friends', c => {
  const { me } = signedIn(c)
  return c.json({
    users: (choices.close[me.id] ?? []).flatMap(friend => accountOf(friend) ?? []).map(friend => cardOf(me.id, friend)),
  })
})

api.post('/stories/close-friends', async c => {
  const { me } = signedIn(c)
  const { ids } = await bodyOf(c, { ids: listOf(id, 1000) })
  setCloseFriends(
    me.id,
    [...new Set(ids)].filter(friend => friend !== me.id && accountOf(friend)),
  )
  return done(c)
})

api.post('/stories/mute', async c => {
  const { me } = signedIn(c)
  const { user_id, on } = await bodyOf(c, { user_id: id, on: flag })
  if (!accountOf(user_id) || user_id === me.id) throw new Refusal('این کاربر پیدا نشد', 404)
  choices.muted[me.id] = [...(choices.muted[me.id] ?? []).filter(one => one !== user_id), ...(on ? [user_id] : [])]
  return done(c)
})
