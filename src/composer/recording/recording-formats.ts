// In which form this browser records. Safari plays little besides its own, so it is asked for MP4 first.

export interface Format {
  /** Empty for whatever the browser records by itself. */
  mime: string
  ext: string
}

type Supports = (mime: string) => boolean

/** Others name themselves after it as well. */
export function isWebKit(agent: string): boolean {
  return agent.includes('AppleWebKit') && !/Chrome|Chromium|CriOS|Edg|Android/.test(agent)
}

const OPUS = 'audio/webm;codecs=opus', VP8 = 'video/webm;codecs=vp8,opus'
const SOUND = {
  webkit: ['audio/mp4;codecs=mp4a.40.2', 'audio/mp4', OPUS, 'audio/webm'],
  others: [OPUS, 'audio/webm', 'audio/mp4', 'audio/ogg;codecs=opus'],
}
const VIDEO = {
  webkit: ['video/mp4;codecs=avc1,mp4a.40.2', 'video/mp4', VP8, 'video/webm'],
  others: [VP8, 'video/webm', 'video/mp4'],
}

const supported: Supports = mime => globalThis.MediaRecorder?.isTypeSupported?.(mime) ?? false

function pick(formats: typeof SOUND, agent: string, supports: Supports): string {
  return formats[isWebKit(agent) ? 'webkit' : 'others'].find(supports) ?? ''
}

export function pickAudioFormat(agent: string = navigator.userAgent, supports: Supports = supported): Format {
  const mime = pick(SOUND, agent, supports)
  return { mime, ext: mime.startsWith('audio/mp4') ? 'm4a' : mime.startsWith('audio/ogg') ? 'ogg' : 'webm' }
}

export function pickVideoFormat(agent: string = navigator.userAgent, supports: Supports = supported): Format {
  const mime = pick(VIDEO, agent, supports)
  return { mime, ext: mime.includes('mp4') ? 'mp4' : 'webm' }
}
