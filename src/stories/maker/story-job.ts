// The way of a finished story to the server. What has arrived once isn't sent again, however often the job has to run.
import type { Audience, Story, StoryElement, StoryGroup, StoryJob } from '../types'
import { app } from '../../core/app'
import { api, ApiError } from '../../core/net/api'
import { S } from '../../core/state'

export interface Prepared {
  type: 'image' | 'video'
  file: File
  /** What was drawn on a video. */
  layer?: File | undefined
  elements: StoryElement[]
  audience: Audience
}

export function storyJob({ type, file, layer, elements, audience }: Prepared): StoryJob {
  let path: string | undefined, layerPath: string | undefined
  /** The server may have published it although its answer got lost. */
  let unsure = false
  const share = layer ? 0.92 : 0.97
  return async progress => {
    path ??= (await app.uploadWithProgress(file, percent => progress(percent * share))).file_path
    if (layer) layerPath ??= (await app.uploadWithProgress(layer)).file_path
    progress(97)
    if (unsure && await isPublished(path)) return
    const drawn: StoryElement[] = layerPath ? [{ t: 'img', p: layerPath, x: 0.5, y: 0.5, w: 1, h: 1, s: 1, r: 0 }] : []
    try {
      await api('/stories', { method: 'POST', body: { file_path: path, type, audience, elements: [...drawn, ...elements], notify: audience === 'everyone' } })
    } catch (failure) {
      unsure = !(failure instanceof ApiError && failure.status && failure.status < 500)
      throw failure
    }
  }
}

async function isPublished(path: string): Promise<boolean> {
  const { story_groups } = await api<{ story_groups: StoryGroup[] }>('/stories')
  return story_groups.some(({ user, stories }) => user.id === S.me?.id && stories.some(({ file_path }: Story) => file_path === path))
}
