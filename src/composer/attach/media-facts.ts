// What a local picture or video says about itself. Nothing waits longer than three seconds for it.

const PATIENCE_MS = 3000

/** A player that isn't on the page. It lets go of the file when it has told. */
async function askVideo<T>(url: string, read: (video: HTMLVideoElement) => T): Promise<T | null> {
  const video = document.createElement('video')
  video.muted = true
  video.preload = 'metadata'
  const told = new Promise<T | null>(resolve => {
    video.onloadedmetadata = () => resolve(read(video))
    video.onerror = () => resolve(null)
    setTimeout(resolve, PATIENCE_MS, null)
  })
  video.src = url
  try {
    return await told
  } finally {
    video.removeAttribute('src')
    video.load()
  }
}

/** Whole seconds; 0 when nobody knows. */
export async function videoDurOf(url: string): Promise<number> {
  const seconds = await askVideo(url, video => video.duration)
  return Number.isFinite(seconds) ? Math.round(seconds!) : 0
}

/** Width and height; null when nobody knows. */
export async function mediaDimsOf(url: string, type: string): Promise<[width: number, height: number] | null> {
  const [width, height] =
    (type === 'image' ? await askPicture(url) : await askVideo(url, video => [video.videoWidth, video.videoHeight])) ??
    []
  return width && height ? [width, height] : null
}

function askPicture(url: string): Promise<number[] | null> {
  return new Promise(resolve => {
    const picture = new Image()
    picture.onload = () => resolve([picture.naturalWidth, picture.naturalHeight])
    picture.onerror = () => resolve(null)
    setTimeout(resolve, PATIENCE_MS, null)
    picture.src = url
  })
}
