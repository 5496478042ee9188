// Pictures are shown once they are decoded, and what comes next is fetched while one looks at a story.
import type { Story, StoryGroup, Viewer } from '../types'
import { svSrc } from '../page/safe-looks'
import { NATIVE } from '../../core/shell'

const PICTURES = 40
const VIDEOS = 3

/** By path, whether a picture can be shown. */
const pictures = new Map<string, Promise<boolean>>()
/** The beginnings of videos. */
const videos = new Map<string, HTMLVideoElement>()

/** The picture is fetched and decoded. One that fails is asked for again at the next call. */
export function storyImgReady(path: string): Promise<boolean> {
  const address = svSrc(path)
  if (!address) return Promise.resolve(false)
  const known = pictures.get(path)
  if (known) return known
  const picture = new Image()
  picture.decoding = 'async'
  picture.src = address
  // Some browsers refuse to decode what they can show.
  const ready = picture
    .decode()
    .then(
      () => true,
      () => picture.complete && picture.naturalWidth > 0,
    )
    .then(good => {
      if (!good) pictures.delete(path)
      return good
    })
  pictures.set(path, ready)
  if (pictures.size > PICTURES) pictures.delete(pictures.keys().next().value!)
  return ready
}

function storyVidWarm(path: string): void {
  const address = svSrc(path)
  if (!address || videos.has(path)) return
  const video = document.createElement('video')
  Object.assign(video, { preload: 'auto', muted: true, playsInline: true, src: address })
  video.load()
  videos.set(path, video)
  if (videos.size <= VIDEOS) return
  const [oldest, released] = videos.entries().next().value!
  released.removeAttribute('src')
  // Frees what it has loaded.
  released.load()
  videos.delete(oldest)
}

/** In the shell a player gets the whole film, however little of it is wanted: there none comes that nobody has opened. */
export function warm(story?: Story): void {
  if (story?.type === 'image') void storyImgReady(story.file_path)
  else if (story?.type === 'video' && !NATIVE) storyVidWarm(story.file_path)
}

/** The first story that hasn't been seen; the first of all when they all have. */
export function startIdx({ stories }: StoryGroup): number {
  return Math.max(
    0,
    stories.findIndex(({ viewed }) => !viewed),
  )
}

/** The two stories that follow the one on screen. */
export function following({ groups, gi, idx }: Pick<Viewer, 'groups' | 'gi' | 'idx'>): Story[] {
  const found = groups[gi]?.stories.slice(idx + 1, idx + 3) ?? []
  for (let at = gi + 1; found.length < 2 && at < groups.length; at++)
    found.push(...groups[at]!.stories.slice(startIdx(groups[at]!)))
  return found.slice(0, 2)
}

export function preloadAhead(viewer: Viewer): void {
  following(viewer).forEach(warm)
}
