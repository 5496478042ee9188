import { expect, test, vi } from 'vitest'
import type { Story, Viewer } from '../types'

await import('../../../shell/shell')
const { preloadAhead } = await import('./ahead')
const { hlThumb } = await import('../around/highlights/pictures')

test("in the shell, where a player always gets the whole film, none comes that wasn't opened", () => {
  const film = { type: 'video', file_path: '/uploads/film.mp4' } as Story
  const loading = vi.spyOn(HTMLMediaElement.prototype, 'load')
  preloadAhead({ groups: [{ stories: [film, film] }], gi: 0, idx: 0 } as unknown as Viewer)
  expect(loading).not.toHaveBeenCalled()
  expect(hlThumb(film).text).not.toContain('/uploads/')
})
