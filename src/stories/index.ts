import { announce } from '../core/announce'
import { $ } from '../core/dom'
import { overlay } from '../core/frame/layers'
import { late } from '../core/late'

let room: typeof import('./room') | undefined
const stories = late(async () => room = await import('./room'))

/** The row's place in the chat list. Until its code has come, it holds a skeleton. */
const drawRow = (): unknown => $('#storiesBar') && room?.steps.loadStoriesBar()

announce({
  late: async () => {
    try { await stories.load() } finally { void drawRow() }
  },
  onSection: drawRow,
  // The chat that a notice leads to would open beneath it.
  onChat: () => { $<HTMLElement & { _close?(): void }>('#storyViewer.open')?._close?.() },
  layers: [
    { place: 'menu', close: overlay('.spk') },
    { place: 'viewer', close: overlay('#storyCreator') },
    { place: 'viewer', close: overlay('#storyViewer.open') },
  ],
})
