// Stories as one person gets them.
import type { PollTally, Story, StoryGroup } from '../../src/stories/types'
import type { Account } from '../accounts/accounts'
import { accountOf } from '../accounts/accounts'
import { cardOf } from '../accounts/privacy'
import { hasMuted } from './audience'
import type { StoredStory } from './records'

/**
 * Keyed by the element's place in the whole list, not among the polls: with a poll at place 1 the
 * result is { 1: … }. Votes of 0, 1 and 1 give the counts [1, 2].
 */
export function pollsOf({ elements, votes }: StoredStory, viewer: number): Record<number, PollTally> {
  return Object.fromEntries(
    elements.flatMap((element, el) => {
      if (element.t !== 'poll') return []
      const all = Object.values(votes[el] ?? {})
      const first = all.filter(choice => choice === 0).length
      // `??` and not `||`, because a vote for the first option is 0 and must not turn into null.
      return [[el, { counts: [first, all.length - first], mine: votes[el]?.[viewer] ?? null } satisfies PollTally]]
    }),
  )
}

/**
 * An owner's own view is never recorded, so for her `viewed` is simply true. The two counts are
 * left out for everybody else.
 */
export function storyFor(viewer: number, story: StoredStory): Story {
  const { id, owner, type, file_path, caption, bg_color, created_at, audience, elements, views, answers } = story
  return {
    id,
    type,
    file_path,
    caption,
    bg_color,
    created_at,
    audience,
    elements,
    polls: pollsOf(story, viewer),
    my_emoji: views[viewer]?.emoji ?? null,
    viewed: owner === viewer || !!views[viewer],
    ...(owner === viewer && { answer_count: answers.length, view_count: Object.keys(views).length }),
  }
}

/** One person's stories, in the order given. */
export function groupFor(viewer: Account, owner: number, stories: StoredStory[]): StoryGroup {
  // The owner's account must exist; the caller sees to that.
  const { id, display_name, avatar } = cardOf(viewer.id, accountOf(owner)!)
  const shown = stories.map(story => storyFor(viewer.id, story))
  return {
    user: { id, display_name, avatar },
    stories: shown,
    all_viewed: shown.every(story => story.viewed),
    close: shown.some(story => story.audience === 'close'),
    muted: hasMuted(viewer.id, owner),
  }
}
