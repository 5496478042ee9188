// What is here of a file that is still coming. It lies on the device too, so that a download goes on where it broke, also after the app was killed.
// Among the worker's stored media: they have their budget, and go when somebody signs out.
import { API_ORIGIN, API_ORIGINS, srv } from '../../core/net/origins'
import { MEDIA_CACHE } from '../../core/pure/db'
import { keepMedia } from '../../core/pure/kept-media'

/** A file that comes faster is never written in parts. */
const WRITE_EVERY_MS = 10_000

/** The shell's token and the server's address change, the file never does. */
const addressOf = (url: string): string =>
  new URL(url, location.href).href.replace(API_ORIGIN, API_ORIGINS[0]!).replace(/[?#].*/, '')

const answerOf = (file: Blob): Response =>
  new Response(file, { headers: { 'Content-Type': file.type, 'Content-Length': String(file.size) } })

/** Larger ones would push out others' pictures, which in a cut nobody can fetch again. */
const SENT_MOST = 16 * 1_048_576

/** What has just gone up needn't come down again for its sender, and is there without a network. */
export async function keepSent(path: string, file: Blob): Promise<void> {
  if (file.size <= SENT_MOST) await keepMedia(addressOf(srv(path)), answerOf(file))
}

export class ComingFile {
  size = 0
  private parts: Blob[] = []
  /** Not written yet. */
  private fresh: BlobPart[] = []
  private writtenAt = performance.now()
  private writing: Promise<unknown> = Promise.resolve()

  private constructor(
    private readonly address: string,
    private readonly cache: Cache | undefined,
  ) {}

  static async at(url: string): Promise<ComingFile> {
    const file = new ComingFile(
      addressOf(url),
      await (async () => caches.open(MEDIA_CACHE))().catch(() => undefined /* no storage here */),
    )
    await file.findParts().catch(() => {
      /* what was found serves */
    })
    return file
  }

  add(piece: Uint8Array<ArrayBuffer>): void {
    this.fresh.push(piece)
    this.size += piece.length
    if (performance.now() - this.writtenAt > WRITE_EVERY_MS) this.keep()
  }

  /** Writes what is new. */
  keep(): void {
    this.writtenAt = performance.now()
    if (!this.fresh.length) return
    const part = new Blob(this.fresh)
    const place = this.place(this.size - part.size)
    this.parts.push(part)
    this.fresh = []
    this.write(cache => cache.put(place, answerOf(part)))
  }

  /** The server sends the file from its beginning once more: the parts are thrown away. */
  restart(): void {
    this.dropParts()
    this.size = 0
    this.parts = []
    this.fresh = []
  }

  /** All of it is here. */
  whole(type: string): Blob {
    const file = new Blob([...this.parts, ...this.fresh], { type })
    this.write(() => keepMedia(this.address, answerOf(file)))
    this.dropParts()
    return file
  }

  private place(from: number): string {
    return `${this.address}?from=${from}`
  }

  private async findParts(): Promise<void> {
    for (;;) {
      const part = await (await this.cache?.match(this.place(this.size)))?.blob()
      if (!part?.size) return
      this.parts.push(part)
      this.size += part.size
    }
  }

  private dropParts(): void {
    let from = 0
    for (const { size } of this.parts) {
      const place = this.place(from)
      this.write(cache => cache.delete(place))
      from += size
    }
  }

  private write(step: (cache: Cache) => Promise<unknown>): void {
    const { cache } = this
    if (cache)
      this.writing = this.writing
        .then(() => step(cache))
        .catch(() => {
          /* no room: it stays in this page */
        })
  }
}
