// Sticker packs, and what people have put aside for themselves.
import { signedIn } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, formOf, id, idIn, listOf, oneOf, text } from '../ground/checks'
import { dropFiles, fileAt, fileIn, storeFile } from '../ground/files'
import { table } from '../ground/state'

export interface Pack {
  id: number
  title: string
  kind: 'sticker' | 'gif'
  files: string[]
  /** In everybody's panel until they take it out. */
  is_default?: boolean
  /** In nobody's panel; what was sent stays. */
  hidden?: boolean
  /** Its place among the packs. */
  place?: number
}
interface Own {
  id: number
  file_path: string
  kind: 'sticker' | 'gif'
  shared?: boolean
}

const STARTER = 1
const TEA_HOUSE = 2
const drawn = (...names: string[]): string[] => names.map(name => `/stickers/${name}.svg`)
export const stickers = table('stickers', () => ({
  last: TEA_HOUSE as number,
  packs: {
    [STARTER]: {
      id: STARTER,
      title: 'لبخندها',
      kind: 'sticker',
      is_default: true,
      files: drawn('smile', 'laugh', 'love', 'cool', 'cry', 'heart', 'star', 'fire'),
    },
    [TEA_HOUSE]: { id: TEA_HOUSE, title: 'چایخانه', kind: 'sticker', files: drawn('tea', 'cat', 'melon', 'cloud') },
  } as Record<number, Pack>,
  /** By person, the packs in their panel in their order, and those that they have taken out. */
  panels: {} as Record<number, number[]>,
  out: {} as Record<number, number[]>,
  own: {} as Record<number, Own[]>,
}))

const GIF = /^\/gifs\/[a-z-]+\.svg$/
const packOf = (path: string): Pack | undefined => Object.values(stickers.packs).find(pack => pack.files.includes(path))

/** A sticker or animated picture that is no secret: the app's own, a pack's, or one that somebody put aside. */
export function isSharedPicture(path = ''): boolean {
  return (
    GIF.test(path) ||
    !!packOf(path) ||
    Object.values(stickers.own)
      .flat()
      .some(own => own.file_path === path)
  )
}

/** In the order in which staff have put them. */
export function allPacks(): Pack[] {
  return Object.values(stickers.packs).sort((one, other) => (one.place ?? one.id) - (other.place ?? other.id))
}
const offered = (): Pack[] => allPacks().filter(({ hidden }) => !hidden)
/** What staff put into everybody's panel comes behind what a person has arranged. */
function panelOf(userId: number): number[] {
  const arranged = stickers.panels[userId] ?? []
  const out = stickers.out[userId] ?? []
  const everybodys = offered()
    .filter(({ kind, is_default }) => kind === 'sticker' && is_default)
    .map(({ id }) => id)
  return [...arranged, ...everybodys.filter(id => !arranged.includes(id) && !out.includes(id))]
}
const shown = ({ id, title, files }: Pack): object => ({ id, title, stickers: files.map(file_path => ({ file_path })) })

api.get('/stickers', c => {
  const { me } = signedIn(c)
  const panel = panelOf(me.id)
  const packs = offered()
  return c.json({
    mine: stickers.own[me.id] ?? [],
    packs: panel.flatMap(id => packs.find(pack => pack.id === id) ?? []).map(shown),
    shared: Object.values(stickers.own)
      .flat()
      .filter(({ shared }) => shared)
      .map(({ id, file_path, kind }) => ({ id, file_path, kind })),
    featured: packs.filter(pack => pack.kind === 'sticker' && !panel.includes(pack.id)).map(shown),
    gif_packs: packs.filter(pack => pack.kind === 'gif').map(shown),
  })
})

api.get('/stickers/lookup', c => {
  const { me } = signedIn(c)
  const path = c.req.query('path') ?? ''
  const pack = packOf(path)
  return c.json({
    pack: pack ? { ...shown(pack), installed: panelOf(me.id).includes(pack.id) } : null,
    saved: !!stickers.own[me.id]?.some(own => own.file_path === path),
  })
})

const kind = oneOf('sticker', 'gif')

const PICTURE = /^(\x89PNG|GIF8|\xff\xd8\xff|RIFF.{4}WEBP)/s
const FILM = /^(.E\xdf\xa3|.{4}(ftyp|moov|mdat|wide|free|skip))/s

/** Whether a file begins as what it says it is. Films stay films: the app moves them where a picture would stand. */
export async function isPickable(file: File): Promise<boolean> {
  const begins = /^image\/(png|webp|gif|jpeg)$/.test(file.type)
    ? PICTURE
    : /^video\/(mp4|webm|quicktime)$/.test(file.type) && FILM
  return !!begins && begins.test(Buffer.from(await file.slice(0, 12).arrayBuffer()).toString('latin1'))
}

function putAside(userId: number, file_path: string, kind: Own['kind']): void {
  const own = (stickers.own[userId] ??= [])
  if (!own.some(one => one.file_path === file_path)) own.unshift({ id: ++stickers.last, file_path, kind })
}

api.post('/stickers/save', async c => {
  const { me } = signedIn(c)
  const { path, kind: as } = await bodyOf(c, { path: text(300, 1), kind })
  if (!isSharedPicture(path) && !(fileAt(path) && /\.(gif|png|webp|jpe?g|mp4|webm|mov)$/.test(path)))
    throw new Refusal('این فایل پیدا نشد', 404)
  putAside(me.id, path, as)
  return done(c)
})

api.post('/stickers/mine', async c => {
  const { me } = signedIn(c)
  const file = await fileIn(c)
  if (!(await isPickable(file))) throw new Refusal('این فایل عکس یا ویدیوی سالمی نیست')
  const as = kind((await formOf(c)).kind)
  putAside(me.id, (await storeFile(me.id, file)).file_path, as)
  return done(c)
})

api.delete('/stickers/mine/:id', c => {
  const { me } = signedIn(c)
  const id = idIn(c)
  const own = stickers.own[me.id] ?? []
  stickers.own[me.id] = own.filter(one => one.id !== id)
  dropFiles(own.find(one => one.id === id)?.file_path)
  return done(c)
})

api.post('/stickers/packs/:id/install', async c => {
  const { me } = signedIn(c)
  const id = idIn(c)
  if (!stickers.packs[id]) throw new Refusal('این پک پیدا نشد', 404)
  const { on } = await bodyOf(c, { on: flag })
  const without = (packs: number[]): number[] => packs.filter(pack => pack !== id)
  stickers.panels[me.id] = [...without(panelOf(me.id)), ...(on ? [id] : [])]
  stickers.out[me.id] = [...without(stickers.out[me.id] ?? []), ...(on ? [] : [id])]
  return done(c)
})

api.post('/stickers/packs/order', async c => {
  const { me } = signedIn(c)
  const { ids } = await bodyOf(c, { ids: listOf(id, 1000) })
  const panel = panelOf(me.id)
  stickers.panels[me.id] = [...new Set([...ids.filter(id => panel.includes(id)), ...panel])]
  return done(c)
})
