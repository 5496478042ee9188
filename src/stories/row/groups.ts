// The people in the row, as the server ordered them.
import type { StoryGroup } from '../types'
import { steps } from '../steps'
import { S } from '../../core/state'

declare module '../../core/state' {
  interface State {
    /** The last list that could be read; the viewer plays this very list. */
    storyGroups?: StoryGroup[]
  }
}

export function groupAt(userId?: number): number {
  return (S.storyGroups ?? []).findIndex(({ user }) => user.id === userId)
}

/** Opens the viewer at a person, as the row knows them now. */
export function playFrom(userId?: number): void {
  const at = groupAt(userId)
  if (at >= 0) steps.openStoryViewer(S.storyGroups!, at)
}
