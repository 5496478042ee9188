// The people in the row, as the server ordered them.
import type { Story, StoryGroup } from '../types'
import { steps } from '../steps'
import { clockKnown, serverNow } from '../../core/clock'
import { S } from '../../core/state'

declare module '../../core/state' {
  interface State {
    /** The last list that could be read; the viewer plays this very list. */
    storyGroups?: StoryGroup[]
  }
}

const LIFE_S = 86_400

/** Its day is over. Only a highlight still shows it. */
export function hasRunOut({ created_at }: Story): boolean {
  return clockKnown() && created_at + LIFE_S <= serverNow()
}

/** The groups without the stories that have ended since they were read. */
export function stillOn(groups: readonly StoryGroup[]): StoryGroup[] {
  return groups
    .map(group => {
      const stories = group.stories.filter(story => !hasRunOut(story))
      return stories.length === group.stories.length
        ? group
        : { ...group, stories, all_viewed: stories.every(({ viewed }) => viewed) }
    })
    .filter(({ stories }) => stories.length)
}

export function groupAt(userId?: number): number {
  return (S.storyGroups ?? []).findIndex(({ user }) => user.id === userId)
}

/** Opens the viewer at a person, as the row knows them now. */
export function playFrom(userId?: number): void {
  const at = groupAt(userId)
  if (at >= 0) steps.openStoryViewer(S.storyGroups!, at)
}
