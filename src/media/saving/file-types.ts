const MIME_BY_EXT: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  '3gp': 'video/3gpp',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  opus: 'audio/ogg',
  weba: 'audio/webm',
  wav: 'audio/wav',
  flac: 'audio/flac',
  pdf: 'application/pdf',
}

/** A file's media type: its own when it has one, else what its name says. */
export function mimeFor(name: string, file?: Blob): string {
  const extension = name.split('.').at(-1)!.toLowerCase()
  return file?.type || (Object.hasOwn(MIME_BY_EXT, extension) ? MIME_BY_EXT[extension]! : 'application/octet-stream')
}
