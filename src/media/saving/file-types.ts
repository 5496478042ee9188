import { MEDIA_TYPES } from '../../core/pure/media-types'

const ANY = 'application/octet-stream'

/** A file's media type: its own when it says one, else what its name says. */
export function mimeFor(name: string, file?: Blob): string {
  if (file?.type && file.type !== ANY) return file.type
  const ending = name.split('.').at(-1)!.toLowerCase()
  return ending === 'pdf' ? 'application/pdf' : (MEDIA_TYPES.get(ending) ?? ANY)
}
