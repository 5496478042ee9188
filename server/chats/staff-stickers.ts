// The packs that staff make for everybody.
import { createHash } from 'node:crypto'
import { accountOf, admin, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, filesIn, id, idIn, matching, oneOf, telling, text } from '../ground/checks'
import { now } from '../ground/clock'
import { dropFiles, holds, storeFile } from '../ground/files'
import { note } from '../staff/log'
import { newOrder } from '../staff/new-order'
import { doneLately } from '../staff/repeats'
import { allPacks, isPickable, stickers, type Pack } from './stickers'

const FULL = 120

/** Each picture of a pack has a number of its own. It comes out of its name, so that it is the same after a restart. */
const numberOf = ({ id: pack }: Pack, path: string): number =>
  createHash('sha256').update(`${pack} ${path}`).digest().readUIntBE(0, 6)

api.get('/admin/stickers', c => {
  admin(c)
  for (const job of jobs.values()) finish(job)
  return c.json({
    packs: allPacks().map(pack => ({
      id: pack.id,
      title: pack.title,
      kind: pack.kind,
      is_default: !!pack.is_default,
      hidden: !!pack.hidden,
      stickers: pack.files.map(file_path => ({ id: numberOf(pack, file_path), file_path })),
    })),
    users: Object.entries(stickers.own).flatMap(([owner, own]) =>
      own.map(({ id, file_path, shared = false }) => ({
        id,
        file_path,
        shared,
        username: accountOf(Number(owner))?.username ?? '',
      })),
    ),
  })
})

function packIn(c: Asked): Pack {
  admin(c)
  const pack = stickers.packs[idIn(c)]
  if (!pack) throw new Refusal('این پک دیگر نیست', 404)
  return pack
}
function addPack(pack: Omit<Pack, 'id'>): Pack {
  const id = ++stickers.last
  return (stickers.packs[id] = { ...pack, id })
}

api.post('/admin/sticker-packs', async c => {
  const me = admin(c)
  const given = await bodyOf(c, { title: text(60, 1), kind: oneOf('sticker', 'gif') })
  return c.json(
    doneLately(
      me,
      given,
      () => {
        const pack = addPack({ ...given, files: [] })
        note(c, 'admin.sticker_pack', { target: pack.title })
        return { pack: { id: pack.id } }
      },
      ({ pack }) => !!stickers.packs[pack.id],
    ),
  )
})

api.post('/admin/sticker-packs/reorder', async c => {
  admin(c)
  const ids = await newOrder(c, id, allPacks)
  ids.forEach((one, place) => {
    if (stickers.packs[one]) stickers.packs[one].place = place - ids.length
  })
  note(c, 'admin.sticker_pack_order')
  return done(c)
})

/** Stands in for the bot that fetches a pack: it takes some seconds, and a name with "broken" fails. */
const SECONDS = 4
const DRAWN = ['smile', 'tea', 'cat', 'melon']
interface Job {
  title: string
  began: number
  by: Account
  pack?: Pack
}
const jobs = new Map<string, Job>()

const fails = ({ title }: Job): boolean => title.includes('broken')
const passed = ({ began }: Job): number => Math.floor((now() - began) / 1000)
/** Adds the fetched pack once its time has passed, whether or not anybody watches the job. */
function finish(job: Job): void {
  const { title, by } = job
  if (job.pack || fails(job) || passed(job) < SECONDS) return
  job.pack = addPack({ title, kind: 'sticker', files: DRAWN.map(name => `/stickers/${name}.svg`) })
  note(undefined, 'admin.sticker_pack', { by, target: title })
}

api.post('/admin/sticker-packs/import', async c => {
  const me = admin(c)
  const { url } = await bodyOf(c, {
    url: telling('این لینکِ پکِ استیکرِ تلگرام نیست', matching(/^(https?:\/\/)?[\w.]+\/addstickers\/\w{1,64}\/?$/)),
  })
  const title = /(\w+)\/?$/.exec(url)![1]!
  return c.json(
    doneLately(
      me,
      { url },
      () => {
        const job = `${jobs.size + 1}`
        jobs.set(job, { title, began: now(), by: me })
        return { job }
      },
      ({ job }) => {
        const before = jobs.get(job)!
        return !fails(before) && (!before.pack || !!stickers.packs[before.pack.id])
      },
    ),
  )
})

api.get('/admin/sticker-packs/import/:job', c => {
  admin(c)
  const job = jobs.get(c.req.param('job'))
  if (!job) throw new Refusal('یافت نشد', 404)
  const done = passed(job)
  const { title } = job
  if (done < SECONDS) return c.json({ state: 'running', title, done, total: done && SECONDS })
  if (fails(job)) return c.json({ state: 'error', error: 'این پک پیدا نشد' })
  finish(job)
  return c.json({ state: 'done', title, added: DRAWN.length, skipped: 0 })
})

api.patch('/admin/sticker-packs/:id', async c => {
  const pack = packIn(c)
  Object.assign(pack, await bodyOf(c, { title: text(60, 1), is_default: flag, hidden: flag }))
  note(c, 'admin.sticker_pack_edit', { target: pack.title })
  return done(c)
})

api.delete('/admin/sticker-packs/:id', c => {
  const pack = packIn(c)
  delete stickers.packs[pack.id]
  dropFiles(...pack.files)
  note(c, 'admin.sticker_pack_delete', { target: pack.title })
  return done(c)
})

async function isIn({ files }: Pack, file: File): Promise<boolean> {
  for (const path of files) if (await holds(path, file)) return true
  return false
}

api.post('/admin/sticker-packs/:id/items', async c => {
  const pack = packIn(c)
  const me = admin(c)
  const given = await filesIn(c, 'files')
  let added = 0
  let refused = 0
  let dropped = 0
  for (const file of given) {
    if (!(file instanceof File) || !(await isPickable(file))) refused++
    // Uploaded before: only the answer got lost.
    else if (await isIn(pack, file)) added++
    else if (pack.files.length >= FULL) dropped++
    else {
      pack.files.push((await storeFile(me.id, file)).file_path)
      added++
    }
  }
  if (added) note(c, 'admin.sticker_pack_edit', { target: pack.title })
  return c.json({ added, refused, dropped })
})

api.delete('/admin/stickers/:id', c => {
  admin(c)
  const number = idIn(c)
  for (const pack of allPacks()) {
    const path = pack.files.find(file => numberOf(pack, file) === number)
    if (!path) continue
    pack.files = pack.files.filter(file => file !== path)
    dropFiles(path)
    note(c, 'admin.sticker_pack_edit', { target: pack.title })
    return done(c)
  }
  throw new Refusal('این فایل دیگر نیست', 404)
})

api.post('/admin/user-stickers/:id/share', async c => {
  admin(c)
  const { shared } = await bodyOf(c, { shared: flag })
  const number = idIn(c)
  const own = Object.values(stickers.own)
    .flat()
    .find(({ id }) => id === number)
  if (!own) throw new Refusal('این استیکر دیگر نیست', 404)
  own.shared = shared
  note(c, 'admin.sticker_share', { target: `${number}:${Number(shared)}` })
  return c.json({ shared })
})
