// Uploaded files: they arrive whole or in parts, and are served to whoever is signed in and knows their address.
import { randomBytes } from 'node:crypto'
import { existsSync, readdirSync, rm, rmSync } from 'node:fs'
import { mkdir, open, readdir, readFile, rename, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { MEDIA_TYPES } from '../../src/core/pure/media-types'
import { signedIn } from '../accounts/accounts'
import { api, Refusal, site, type Asked } from './api'
import { bodyOf, formOf, matching, text, whole } from './checks'
import { later, seconds } from './clock'
import { here } from './here'
import { loginOf, sessionOf } from '../accounts/sessions'
import { refuseHuge } from './picture-size'
import { amount } from './settings'
import { onLoad, table, tableRecords, whenSaved } from './state'

export interface StoredFile {
  owner: number
  name: string
  size: number
  at: number
  /** The upload it came from, so that a finished one whose answer got lost isn't sent again. */
  upload?: string
}
/** What the client gets to know. */
export interface UploadedFile {
  file_path: string
  file_name: string
  file_size: number
}

/** By the last part of their address. */
const files = table('files', (): Record<string, StoredFile> => ({}))

/** Done only once the bytes are on the disk, and not merely handed to the system. */
const ON_DISK = { flush: true }
const folder = (): string => join(here.data, 'uploads')
const answer = (address: string): UploadedFile => ({
  file_path: `/uploads/${address}`,
  file_name: files[address]!.name,
  file_size: files[address]!.size,
})

function refuseTooBig(bytes: number): void {
  const most = amount('upload_max_mb')
  if (bytes > most * 2 ** 20)
    throw new Refusal(`حجم فایل بیش از حد مجاز است — حداکثر ${most.toLocaleString('fa')} مگابایت`, 413)
}

/** A name to show and to save under: no folders, nothing invisible but what joins letters, and no half of a cut emoji. */
export const plainName = (name: string): string =>
  name
    .replace(/^.*[\\/]/, '')
    .slice(-200)
    .replace(/(?![\u200C\u200D])[\p{Cc}\p{Cf}\p{Cs}]/gu, '')
    .trim() || 'file'

/** An address that nobody guesses, with the ending that tells browsers the type. */
function newAddress(name: string): string {
  return randomBytes(18).toString('base64url') + (/^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '')
}

/** No camera writes more before a picture's sides. */
const FIRST = 4 * 2 ** 20

export async function storeFile(owner: number, file: File, upload?: string): Promise<UploadedFile> {
  refuseTooBig(file.size)
  refuseHuge(Buffer.from(await file.slice(0, FIRST).arrayBuffer()))
  const name = plainName(file.name)
  const address = newAddress(name)
  await mkdir(folder(), { recursive: true })
  await writeFile(join(folder(), address), file.stream(), ON_DISK)
  files[address] = { owner, name, size: file.size, at: seconds(), ...(upload && { upload }) }
  return answer(address)
}

/** Whether a stored file holds just this: what was uploaded comes again when its answer got lost. */
export async function holds(path: string | undefined, file: File): Promise<boolean> {
  if (!path || fileAt(path)?.size !== file.size) return false
  const stored = await readFile(join(folder(), path.slice('/uploads/'.length))).catch(() => undefined)
  return !!stored?.equals(new Uint8Array(await file.arrayBuffer()))
}

/** What is known of an uploaded file, by the path that clients have. */
export function fileAt(path: string): StoredFile | undefined {
  const address = /^\/uploads\/([\w.-]+)$/.exec(path)?.[1]
  return address && Object.hasOwn(files, address) ? files[address] : undefined
}

/** Says whether a long list refers to a file; the tables are looked through without being asked. */
export const usesFile: ((path: string) => boolean)[] = []

/** Takes away what nothing refers to any more: forwards, stickers and avatars may share a file. */
export function dropFiles(...paths: (string | undefined)[]): void {
  const known = [...new Set(paths)].filter(path => path !== undefined && fileAt(path)) as string[]
  if (!known.length) return
  const words = JSON.stringify(tableRecords())
  for (const path of known) {
    if (words.includes(path) || usesFile.some(uses => uses(path))) continue
    const address = path.slice('/uploads/'.length)
    delete files[address]
    whenSaved(() =>
      rm(join(folder(), address), () => {
        /* the next start finds what is left */
      }),
    )
  }
}

// Files that a killed server has left behind: half of an upload, or one whose record went a moment before.
onLoad.push(() => {
  if (!existsSync(folder())) return
  for (const address of readdirSync(folder()))
    if (!Object.hasOwn(files, address)) rmSync(join(folder(), address), { recursive: true })
})

/** The file that a form brings. */
export async function fileIn(c: Asked): Promise<File> {
  const { file } = await formOf(c)
  if (!(file instanceof File)) throw new Refusal('فایلی نرسید')
  return file
}

/** Asked before somebody sends so many bytes: whoever objects throws. */
export const mayUpload: ((owner: number, bytes: number) => void)[] = []
/** Called once an upload has arrived. */
export const onUploaded: ((owner: number, bytes: number) => void)[] = []

const uploadId = matching(/^[a-z0-9]{8,32}$/)
const finished = (upload: string): string | undefined =>
  Object.keys(files).find(address => files[address]!.upload === upload)

api.post('/upload', async c => {
  const { me } = signedIn(c)
  const file = await fileIn(c)
  const id = c.req.query('id')
  const upload = id === undefined ? undefined : `${me.id}-${uploadId(id)}`
  const before = upload && finished(upload)
  if (before) return c.json(answer(before))
  for (const asked of mayUpload) asked(me.id, file.size)
  const stored = await storeFile(me.id, file, upload)
  for (const told of onUploaded) told(me.id, file.size)
  return c.json(stored)
})

// Large files come in parts, several at once, and go on from what is here after the link was cut.

const PART = 2 * 2 ** 20
const partsOf = (upload: string): string => join(here.data, 'parts', upload)

async function received(upload: string): Promise<number[]> {
  const names = await readdir(partsOf(upload)).catch((): string[] => [/* nothing has come yet */])
  return names
    .filter(name => /^\d+$/.test(name))
    .map(Number)
    .sort((a, b) => a - b)
}

api.get('/upload/status', async c => {
  const upload = `${signedIn(c).me.id}-${uploadId(c.req.query('id'))}`
  const address = finished(upload)
  return c.json({
    received: address
      ? Array.from({ length: Math.ceil(files[address]!.size / PART) }, (_, index) => index)
      : await received(upload),
  })
})

api.post('/upload/chunk', async c => {
  const { me } = signedIn(c)
  const upload = `${me.id}-${uploadId(c.req.query('id'))}`
  const index = whole()(Number(c.req.query('index') ?? NaN))
  refuseTooBig(index * PART + 1)
  for (const asked of mayUpload) asked(me.id, index * PART + 1)
  const bytes = new Uint8Array(await c.req.arrayBuffer())
  if (!bytes.length || bytes.length > PART) throw new Refusal('این تکه از فایل درست نیست')
  const place = partsOf(upload)
  const coming = join(place, `${index}.${randomBytes(6).toString('hex')}`)
  if (await mkdir(place, { recursive: true }))
    later(7 * 86_400_000, () => rmSync(place, { recursive: true, force: true }))
  try {
    // A part counts only once all of it is here, and the same one may come twice at once.
    await writeFile(coming, bytes, ON_DISK)
    await rename(coming, join(place, String(index)))
  } catch (error) {
    // The first one was enough: by now the file is whole, and its parts are gone.
    if (!finished(upload)) throw error
  }
  return c.json({ ok: true })
})

/** Uploads that are being put together: asked for again meanwhile, they still become one file. */
const joining = new Map<string, Promise<string>>()

api.post('/upload/finalize', async c => {
  const { me } = signedIn(c)
  const { id, total, name } = await bodyOf(c, { id: uploadId, total: whole(1, 10_000), name: text(1000) })
  const upload = `${me.id}-${id}`
  const before = finished(upload)
  if (before) return c.json(answer(before))
  const running = joining.get(upload)
  const work = running ?? putTogether(me.id, upload, total, plainName(name)).finally(() => joining.delete(upload))
  joining.set(upload, work)
  const address = await work
  if (!running) for (const told of onUploaded) told(me.id, files[address]!.size)
  return c.json(answer(address))
})

/** Gives the whole file's address. */
async function putTogether(owner: number, upload: string, total: number, name: string): Promise<string> {
  const parts = await received(upload)
  if (parts.length !== total || parts.at(-1) !== total - 1)
    throw new Refusal('بخشی از فایل نرسیده — دوباره تلاش کن', 409)
  const address = newAddress(name)
  await mkdir(folder(), { recursive: true })
  const file = await open(join(folder(), address), 'w')
  let size = 0
  try {
    for (const part of parts) {
      const bytes = await readFile(join(partsOf(upload), String(part)))
      size += bytes.length
      refuseTooBig(size)
      if (!part) refuseHuge(bytes)
      await file.writeFile(bytes)
    }
    await file.sync()
  } finally {
    await file.close()
  }
  files[address] = { owner, name, size, at: seconds(), upload }
  whenSaved(() => rmSync(partsOf(upload), { recursive: true, force: true }))
  return address
}

site.get('/uploads/:address', async (c, next) => {
  const address = c.req.param('address')
  const file = Object.hasOwn(files, address) ? files[address] : undefined
  // Pictures and players can't send headers, so the shell's page puts its token into the address.
  if (!loginOf(c) && !sessionOf(c.req.query('token'))) throw new Refusal('برای دیدنِ این فایل وارد حسابت شو', 401)
  if (!file) throw new Refusal('این فایل پیدا نشد', 404)
  // What browsers may show by themselves. Anything else could be a page that acts in its reader's name.
  const type = MEDIA_TYPES.get(extname(address).slice(1))
  return await serveStatic({
    root: folder(),
    rewriteRequestPath: () => address,
    onFound: (_, c) => {
      c.header('Content-Type', type ?? 'application/octet-stream')
      c.header('Accept-Ranges', 'bytes')
      c.header('Cache-Control', 'private, max-age=31536000, immutable')
      c.header('Content-Security-Policy', "default-src 'none'; sandbox")
      if (!type) c.header('Content-Disposition', `attachment; filename*=UTF-8''${encodeURIComponent(file.name)}`)
    },
  })(c, next)
})
