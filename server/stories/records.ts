// The stories and highlights, and how long a story lives: a day, and longer while a highlight keeps it.
import type { Audience, StoryElement } from '../../src/stories/types'
import { onClose } from '../accounts/accounts'
import { later, now, seconds } from '../ground/clock'
import { dropFiles } from '../ground/files'
import { onLoad, saveSoon, table } from '../ground/state'

export interface StoredAnswer {
  id: number
  el: number
  user_id: number
  created_at: number
  body: string
  key: string
}

export interface StoredStory {
  id: number
  owner: number
  type: 'image' | 'video' | 'text'
  file_path: string
  caption: string
  bg_color?: string
  created_at: number
  audience: Audience
  /** As the author's device has sent them. */
  elements: StoryElement[]
  /** Who has seen it, when first, and with what reaction. */
  views: Record<number, { at: number; emoji?: string }>
  /** By element, then by person. */
  votes: Record<number, Record<number, 0 | 1>>
  answers: StoredAnswer[]
  /** The highest number given. That of a deleted answer never comes again: its deletion may be repeated. */
  last_answer?: number
}

export interface StoredHighlight {
  id: number
  title: string
  cover: string
  bg: string
  stories: number[]
}

const stories = table('stories', () => ({ last: 0, list: {} as Record<number, StoredStory> }))
/** Each person's, in the order of their profile. */
const highlights = table('highlights', () => ({ last: 0, of: {} as Record<number, StoredHighlight[]> }))

const LIFE = 86_400

export function allStories(): StoredStory[] {
  return Object.values(stories.list)
}
export function storyOf(id: number): StoredStory | undefined {
  return stories.list[id]
}
export function isLive({ created_at }: StoredStory): boolean {
  return created_at > seconds() - LIFE
}

export function highlightsOf(owner: number): StoredHighlight[] {
  return highlights.of[owner] ?? []
}
export function highlightAt(id: number): { owner: number; highlight: StoredHighlight } | undefined {
  for (const [owner, list] of Object.entries(highlights.of)) {
    const highlight = list.find(one => one.id === id)
    if (highlight) return { owner: Number(owner), highlight }
  }
  return undefined
}
const isKept = ({ id, owner }: StoredStory): boolean => highlightsOf(owner).some(({ stories }) => stories.includes(id))

export type NewStory = Pick<StoredStory, 'owner' | 'type'> & Partial<StoredStory>

export function addStory(given: NewStory): StoredStory {
  const story = {
    file_path: '',
    caption: '',
    created_at: seconds(),
    audience: 'all' as const,
    elements: [],
    views: {},
    votes: {},
    answers: [],
    ...given,
    id: ++stories.last,
  }
  awaitEnd(story)
  return (stories.list[story.id] = story)
}

export function addAnswer(story: StoredStory, answer: Omit<StoredAnswer, 'id'>): void {
  story.last_answer = Math.max(story.last_answer ?? 0, story.answers.at(-1)?.id ?? 0) + 1
  story.answers.push({ ...answer, id: story.last_answer })
}

function awaitEnd(story: StoredStory): void {
  later((story.created_at + LIFE) * 1000 - now(), () => {
    letGo(story)
    saveSoon()
  })
}
onLoad.push(() => allStories().forEach(awaitEnd))

/** Forgets a story whose day is over, unless a highlight keeps it. */
function letGo(story: StoredStory): void {
  if (!isLive(story) && !isKept(story)) forgetStory(story)
}

export function forgetStory(story: StoredStory): void {
  if (!storyOf(story.id)) return
  delete stories.list[story.id]
  for (const highlight of highlightsOf(story.owner)) highlight.stories = highlight.stories.filter(id => id !== story.id)
  dropEmpty(story.owner)
  dropFiles(story.file_path, ...story.elements.map(element => (element.t === 'img' ? element.p : undefined)))
}

onClose.push(({ id }) =>
  allStories()
    .filter(({ owner }) => owner === id)
    .forEach(forgetStory),
)

export function addHighlight(owner: number, given: Omit<StoredHighlight, 'id'>): void {
  highlights.of[owner] = [...highlightsOf(owner), { ...given, id: ++highlights.last }]
}

/** A changed list of highlights; the stories that none of them keeps any more go when their day is over. */
export function setHighlights(owner: number, list: StoredHighlight[]): void {
  const before = highlightsOf(owner)
  highlights.of[owner] = list
  dropEmpty(owner)
  for (const id of new Set(before.flatMap(({ stories }) => stories))) if (storyOf(id)) letGo(storyOf(id)!)
  dropFiles(...before.map(({ cover }) => cover))
}

function dropEmpty(owner: number): void {
  const list = highlightsOf(owner)
  const full = list.filter(({ stories }) => stories.length)
  if (full.length === list.length) return
  highlights.of[owner] = full
  dropFiles(...list.map(({ cover }) => cover))
}
