// Files that the page saves to the phone.
import type { ShellBridge } from '../src/core/shell'
import { fromBase64, type Bytes } from '../src/core/pure/bytes'

const savedFiles: File[] = []
let coming: { name: string; type: string; slices: Bytes[] } | null = null
let room = Infinity
let reason = ''

function refuse(words: string): false {
  reason = words
  return false
}

export const savingMembers: Pick<ShellBridge, 'saveStart' | 'saveChunk' | 'saveFinish' | 'saveAbort' | 'saveError'> = {
  saveStart(name, type) {
    if (coming) return refuse('فایلِ دیگری در حال ذخیره است')
    coming = { name, type, slices: [] }
    return true
  },
  saveChunk(slice) {
    const bytes = fromBase64(slice)
    if (!coming || bytes.length > room) return refuse('حافظهٔ گوشی پر است')
    room -= bytes.length
    coming.slices.push(bytes)
    return true
  },
  saveFinish() {
    if (!coming) return 'فایلی در حال ذخیره نیست'
    savedFiles.push(new File(coming.slices, coming.name, { type: coming.type }))
    coming = null
    return ''
  },
  saveAbort: () => {
    coming = null
  },
  saveError: () => reason,
}

export const savingControls = {
  /** What the gallery holds. */
  savedFiles,
  /** How many bytes still fit. */
  leaveRoom(bytes: number): void {
    room = bytes
  },
}
