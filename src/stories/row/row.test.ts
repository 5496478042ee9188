import { expect, test, vi } from 'vitest'
import './row'
import { steps } from '../steps'
import type { StoryGroup } from '../types'
import { learnClock } from '../../core/clock'
import { $, $$ } from '../../core/dom'
import { fill, html } from '../../core/markup'
import { S } from '../../core/state'
import { holdFocus } from '../../core/ui/layer'

test("a row that was taken away while the stories couldn't come stands there again with them", async () => {
  vi.stubGlobal('fetch', async () => Response.json({ story_groups: [] }))
  fill(
    document.body,
    html`
      <div id="storiesBar" hidden></div>
    `,
  )
  await steps.loadStoriesBar()
  expect([$('#storiesBar')!.hidden, !!$('#myStory')]).toEqual([false, true])
})

test('while the row is in sight a new story comes and one that is over goes, without a network too', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-25T08:00:00Z') })
  const now = Date.now() / 1000
  learnClock(now)
  const of = (id: number, ...ages: number[]): StoryGroup =>
    ({
      user: { id, display_name: `${id}`, avatar: '' },
      stories: ages.map((age, at) => ({ id: 10 * id + at, created_at: now - age })),
    }) as StoryGroup
  const day = 86_400
  let groups: StoryGroup[] | null = [of(2, day - 90)]
  vi.stubGlobal('fetch', async () => {
    if (!groups) throw new TypeError('unreached')
    return Response.json({ story_groups: groups })
  })
  fill(
    document.body,
    html`
      <div id="storiesBar"></div>
    `,
  )
  const people = (): string[] => $$('[data-story-of]').map(circle => circle.dataset.storyOf!)
  await steps.loadStoriesBar()
  expect(people()).toEqual(['2'])
  groups = [of(2, day - 90), of(3, day - 150, 5)]
  document.body.style.visibility = 'hidden'
  await vi.advanceTimersByTimeAsync(61_000)
  expect(people(), 'behind a chat nothing is read').toEqual(['2'])
  document.body.style.visibility = ''
  await vi.advanceTimersByTimeAsync(5000)
  expect(people()).toEqual(['2', '3'])
  groups = null
  await vi.advanceTimersByTimeAsync(61_000)
  expect(people()).toEqual(['3'])
  await vi.advanceTimersByTimeAsync(61_000)
  expect(S.storyGroups!.map(({ stories }) => stories.map(({ id }) => id))).toEqual([[31]])
  vi.useRealTimers()
})

test.each(['.story-tap', '[data-story-of]'])(
  'whoever opened %s by keyboard is back there after the story, though the row is drawn anew meanwhile and later',
  async circle => {
    S.me = { id: 1, display_name: 'سارا' } as typeof S.me
    const of = (id: number, all_viewed: boolean): StoryGroup =>
      ({
        user: { id, display_name: `${id}`, avatar: '' },
        stories: [{ id, created_at: Date.now() }],
        all_viewed,
      }) as StoryGroup
    let groups = [of(1, false), of(2, false), of(3, false)]
    vi.stubGlobal('fetch', async () => Response.json({ story_groups: groups }))
    fill(
      document.body,
      html`
        <div id="storiesBar"></div>
      `,
    )
    await steps.loadStoriesBar()
    const opener = $(circle)!
    opener.focus()
    const layer = document.createElement('div')
    layer.tabIndex = -1
    document.body.append(layer)
    holdFocus(layer, layer)
    groups = [of(1, true), of(2, true), of(3, false)]
    await steps.loadStoriesBar()
    layer.remove()
    await Promise.resolve()
    expect(document.activeElement).toBe($(circle))
    groups = [of(1, true), of(2, true), of(3, true)]
    await steps.loadStoriesBar()
    expect(opener.isConnected).toBe(false)
    expect(document.activeElement).toBe($(circle))
  },
)
