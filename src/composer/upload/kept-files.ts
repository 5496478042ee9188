// The bytes of files on their way out. They are put down while their sender still looks at them, so that the tap on "send" has only a few words to keep.
import { serverNow } from '../../core/clock'
import { filesBelow, filesDel, filesGet, filesPut } from '../../core/net/file-copies'
import { app } from '../../core/app'
import { MEDIA_CACHE } from '../../core/pure/db'
import { toast } from '../../core/ui/toast'

const PATH = 'upfile/'
/** Recordings that wait to be sent, by their id. */
export const NOTES = 'upnote/'
/** An app killed in front of a picked file leaves its bytes behind. Another tab may still show one that is younger. */
const FORGOTTEN_MS = 86_400_000

/** Files that nobody has sent yet, each with the name of its record. */
const unsent = new Map<File, string>()
/** By record, whether the device has taken the file. */
const taken = new Map<string, Promise<boolean>>()

export function keepFile(file: File): string {
  const known = unsent.get(file)
  if (known) return known
  const id = app.newCid()
  unsent.set(file, id)
  taken.set(id, write(PATH + id, file))
  return id
}

/** Settles once nothing is being written there any more; false when the device has refused it. */
export async function written(id = ''): Promise<boolean> {
  return (await taken.get(id)) ?? true
}

/** On a full phone what can be fetched again makes room for what nobody else has. */
async function write(place: string, file: File): Promise<boolean> {
  if ((await filesPut(place, { file })) !== null) return true
  try {
    const media = await caches.open(MEDIA_CACHE)
    // The oldest first, and no more than it takes: in a cut nothing comes again. Where all of it isn't enough, it stays.
    const oldest: Request[] = []
    let room = 0
    for (const one of await media.keys()) {
      if (room >= file.size) break
      oldest.push(one)
      room += Number((await media.match(one, { ignoreVary: true }))?.headers.get('content-length')) || 0
    }
    if (room >= file.size) for (const one of oldest) await media.delete(one, { ignoreVary: true })
  } catch {
    /* no cache here */
  }
  const kept = (await filesPut(place, { file })) !== null
  if (!kept) toast('روی گوشی جا نیست — تا ارسال نشده، برنامه را نبند')
  return kept
}

/** The file is being sent: from now on its job looks after the bytes. */
export function handOver(file: File): string {
  const id = keepFile(file)
  unsent.delete(file)
  return id
}

/** Its sender has changed their mind. What was sent stays. */
export function dropUnsent(file: File): void {
  const id = unsent.get(file)
  unsent.delete(file)
  if (id) void dropKept(id)
}

export async function keptFile(id: string): Promise<Blob | undefined> {
  const kept = (await filesGet<{ file: Blob } | Blob>(PATH + id))?.v
  // Earlier builds stored the bare file, without the record around it.
  return kept && 'file' in kept ? kept.file : kept
}
export function dropKept(id: string): Promise<void> {
  taken.delete(id)
  return filesDel(PATH + id)
}

/** Removes what no job names any more; nothing where the device doesn't tell what they name. */
export async function dropForgotten(named: ReadonlySet<string | undefined> | null): Promise<void> {
  if (!named) return
  for (const id of await filesBelow(PATH)) {
    if (named.has(id)) continue
    const kept = await filesGet(PATH + id)
    if (kept && serverNow() * 1000 - kept.at > FORGOTTEN_MS) await dropKept(id)
  }
}
