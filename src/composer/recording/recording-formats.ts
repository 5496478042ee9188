// In which form this browser records: first what every phone plays, then what this one can.
// iPhones play WebM since iOS 17.4 only, and MP4 with other sound than AAC isn't played by all either.

export interface Format {
  /** Empty for whatever the browser records by itself. */
  mime: string
  ext: string
}

type Supports = (mime: string) => boolean

const SOUND = [
  'audio/mp4;codecs=mp4a.40.2',
  'audio/webm;codecs=opus',
  'audio/webm',
  'audio/mp4',
  'audio/ogg;codecs=opus',
]
const VIDEO = ['video/mp4;codecs=avc1,mp4a.40.2', 'video/webm;codecs=vp8,opus', 'video/webm', 'video/mp4']

const supported: Supports = mime => globalThis.MediaRecorder?.isTypeSupported?.(mime) ?? false

export function pickAudioFormat(supports: Supports = supported): Format {
  const mime = SOUND.find(supports) ?? ''
  return { mime, ext: mime.startsWith('audio/mp4') ? 'm4a' : mime.startsWith('audio/ogg') ? 'ogg' : 'webm' }
}

export function pickVideoFormat(supports: Supports = supported): Format {
  const mime = VIDEO.find(supports) ?? ''
  return { mime, ext: mime.includes('mp4') ? 'mp4' : 'webm' }
}
