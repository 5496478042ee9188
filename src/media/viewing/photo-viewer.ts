import { saveMedia } from '../saving/save-media'
import { openViewer, showMedia } from './viewer'
import { attachViewerDrag } from './viewer-drag'

/** One picture on the whole screen. It is saved as `name`.jpg. */
export function openPhotoViewer(url: string, name = 'photo'): void {
  const { layer, stage, close } = openViewer(() => saveMedia(url, `${name || 'photo'}.jpg`), { kind: 'photo-only' })
  attachViewerDrag(layer, stage, close)
  showMedia(stage, url)
}

export function lightboxSingle(url: string): void {
  openPhotoViewer(url)
}
