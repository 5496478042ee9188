import { MEDIA_TYPES } from '../../core/pure/media-types'

/** A file's media type: its own when it has one, else what its name says. */
export function mimeFor(name: string, file?: Blob): string {
  const ending = name.split('.').at(-1)!.toLowerCase()
  return file?.type || (ending === 'pdf' ? 'application/pdf' : (MEDIA_TYPES.get(ending) ?? 'application/octet-stream'))
}
