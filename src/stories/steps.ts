// What the files of the stories do for each other. They call in circles (the viewer opens the maker, which reads the row anew),
// so each joins its steps here and calls the others' by this record.
import type { Audience, SeenTab, Story, StoryGroup, StoryJob, StoryUp, Viewer, ViewerOptions } from './types'

export interface StorySteps {
  // the row and the viewer
  /** Reads the stories and draws the row. */
  loadStoriesBar(): Promise<void>
  storyAddMenu(): void
  storyMute(userId: number, on: boolean): Promise<void>
  openStoryViewer(groups: StoryGroup[], at?: number, options?: ViewerOptions): void

  // around a story
  closeFriendsSheet(onDone?: (people: number) => void): Promise<void>
  shareStoryPicker(story: Story): void
  addToHighlightSheet(story: Story): Promise<void>
  renameHighlight(id: number, title: string, onDone?: (title: string) => void): void
  /** The menu of the story on screen, under its button. */
  storyMenu(viewer: Viewer, button: HTMLElement): void
  /** Without a button it was a double tap. */
  react(viewer: Viewer, emoji: string, button?: HTMLElement): Promise<void>
  sendReply(viewer: Viewer): Promise<void>
  /** `at` is the element's place in the story's list. */
  vote(viewer: Viewer, at: number, choice: 0 | 1): Promise<void>
  askSheet(viewer: Viewer, at: number): void
  openSeenSheet(viewer: Viewer, tab?: SeenTab): Promise<void>

  // the maker
  openStoryCreator(file?: File, options?: { everyone?: boolean }): void
  storyUpload(job: StoryJob, audience: Audience): void
  /** The one publish that runs or has failed. */
  storyUp(): StoryUp | null
  /** Shows its state on the own circle. */
  storyUpPaint(): void
  storyUpMenu(anchor: HTMLElement): void
}

export const steps = {} as StorySteps
export function join(part: Partial<StorySteps>): void {
  Object.assign(steps, part)
}
