import type { Highlight } from './types'
import type { StoryGroup } from '../../types'
import { api, ApiError } from '../../../core/net/api'

interface NewHighlight {
  title: string
  cover: string
  story_ids: number[]
}

/** Makes one highlight. When an answer was lost it may be there already: the next try looks before it makes another. */
export function highlightMaker(): (given: NewHighlight) => Promise<void> {
  let lost = false
  return async given => {
    if (lost) {
      const { highlights } = await api<{ highlights: Highlight[] }>('/highlights')
      for (const { id, title, count } of highlights) {
        if (title !== given.title || count !== given.story_ids.length) continue
        // Many have the same name: only the same stories make it this one.
        const { group } = await api<{ group: StoryGroup }>(`/highlights/${id}`)
        if (given.story_ids.every(wanted => group.stories.some(story => story.id === wanted))) return
      }
    }
    try {
      await api('/highlights', { method: 'POST', body: given })
    } catch (failure) {
      lost = !(failure instanceof ApiError && failure.status && failure.status < 500)
      throw failure
    }
  }
}
