import { expect, test, vi } from 'vitest'
import './row'
import { steps } from '../steps'
import { $ } from '../../core/dom'
import { fill, html } from '../../core/markup'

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
