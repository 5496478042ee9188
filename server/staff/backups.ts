// Copies of the records, and the two files for a move to another server. Those hold every secret: whoever takes them proves again who they are.
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import build from '../../package.json' with { type: 'json' }
import { admin, type Account } from '../accounts/accounts'
import { knowsPassword } from '../accounts/password'
import { loginOf, type Session } from '../accounts/sessions'
import { sixDigits, takeCode } from '../accounts/two-factor'
import { api, done, Refusal, type Asked } from '../ground/api'
import { attempt } from '../ground/attempts'
import { base64, bodyOf, maybe, text } from '../ground/checks'
import { later, now, seconds } from '../ground/clock'
import { here } from '../ground/here'
import { allRecords, table } from '../ground/state'
import { note } from './log'

/**
 * Writes the records to a JSON file every twelve hours or on request, keeps the newest ten and
 * hands them out. The folder is read anew for each listing, so the files themselves are the
 * register. Both files for a move are the newest copy under another name, and go only to a login
 * that has lately proved its code or password. That proof is held in memory for each login.
 */
const folder = (): string => join(here.data, 'backups')
const KEPT = 10
const TWICE_A_DAY = 12 * 3_600_000

async function backups(): Promise<{ name: string; size: number; at: number }[]> {
  const names = await readdir(folder()).catch((): string[] => [/* none was made yet */])
  const found = await Promise.all(
    names
      .filter(name => name.startsWith('vesk-'))
      .map(async name => {
        // One that another request has just deleted counts no longer.
        const about = await stat(join(folder(), name)).catch(() => undefined)
        return about ? [{ name, size: about.size, at: Math.floor(about.mtimeMs / 1000) }] : []
      }),
  )
  // The names carry the time from the year down to the millisecond in fixed widths, so sorting by
  // name sorts by age. `backUp` and the move files rely on the newest coming first.
  return found.flat().sort((one, other) => other.name.localeCompare(one.name))
}

async function backUp(): Promise<void> {
  // Only the system user that runs the server may enter the folder or read a copy. `recursive`
  // also keeps an existing folder from being an error.
  await mkdir(folder(), { recursive: true, mode: 0o700 })
  await writeFile(
    join(folder(), `vesk-${new Date(now()).toISOString().replace(/[:.]/g, '-')}.json`),
    JSON.stringify(allRecords()),
    { mode: 0o600 },
  )
  // The new copy is already in the list: with eleven files, the slice leaves just the oldest to
  // delete. `force` lets it pass if another request was quicker.
  for (const { name } of (await backups()).slice(KEPT)) await rm(join(folder(), name), { force: true })
}
function daily(): void {
  // The next round is set before the copying starts, so a failed copy doesn't end the rhythm.
  later(TWICE_A_DAY, daily)
  // Nobody awaits this promise, so its failure must be caught here; Node ends the process on an
  // unhandled rejection by default.
  backUp().catch((error: unknown) => console.error('[backup]', error))
}
later(TWICE_A_DAY, daily)

api.get('/admin/backups', async c => {
  admin(c)
  return c.json({ backups: (await backups()).map(({ name, size }) => ({ name, size })) })
})
api.post('/admin/backups', async c => {
  admin(c)
  await backUp()
  note(c, 'admin.backup')
  return done(c)
})

/**
 * Holds the moment of the last request. While it is zero, the answer leaves `last_snapshot` out.
 */
const outside = table('outside_backup', () => ({ at: 0 }))
api.get('/admin/backups/supabase', c => {
  admin(c)
  return c.json({ enabled: true, ...(outside.at && { last_snapshot: { at: outside.at, ok: true } }) })
})
api.post('/admin/backups/supabase', c => {
  admin(c)
  outside.at = seconds()
  note(c, 'admin.backup', { target: 'supabase' })
  return c.json({ ok: true })
})

/** Only what stands in the list: a name never leads to another place. */
async function send(c: Asked, name: string | undefined, as = name): Promise<Response> {
  const known = (await backups()).find(one => one.name === name)
  // The file may vanish between the listing and the reading; that ends in the same 404 as an
  // unknown name.
  const copy = known && (await readFile(join(folder(), known.name)).catch(() => undefined))
  if (!copy) throw new Refusal('این پشتیبان دیگر نیست', 404)
  // The log gets the name under which the file is handed out, so a move shows as `vesk-db.json`
  // and not as the dated copy behind it.
  note(c, 'admin.backup_download', { target: as! })
  return c.body(new Uint8Array(copy), 200, {
    'Content-Type': 'application/octet-stream',
    'Content-Disposition': `attachment; filename="${as}"`,
    'Cache-Control': 'no-store',
  })
}
api.get('/admin/backups/:name', c => {
  admin(c)
  return send(c, c.req.param('name'))
})

const TTL_MIN = 10
/** Until when each login may take the files; a restart ends it. */
const unlocked = new Map<string, number>()
const leftOf = (login: Session): number => Math.max(0, (unlocked.get(login.id) ?? 0) - seconds())

/**
 * `admin` runs first and refuses whoever isn't staff, so the login is looked up only for those who
 * passed.
 */
const staff = (c: Asked): { me: Account; login: Session } => ({ me: admin(c), login: loginOf(c)! })

api.get('/admin/move', async c => {
  const { me, login } = staff(c)
  const [newest] = await backups()
  const left = leftOf(login)
  return c.json({
    ...(newest && {
      db: { size: newest.size, at: newest.at },
      bundle: { version: build.version, size: newest.size, at: newest.at },
    }),
    need: me.second_factor?.on ? 'code' : 'password',
    unlocked: left > 0,
    unlocked_s: left,
    ttl_min: TTL_MIN,
  })
})

api.post('/admin/move/unlock', async c => {
  const { me, login } = staff(c)
  const { code, ...given } = await bodyOf(c, {
    code: maybe(sixDigits),
    auth: maybe(base64(32)),
    password: maybe(text(200)),
  })
  // Asked for again because the answer got lost: a code is taken only once. In the last minute it is asked for to go on.
  if (leftOf(login) > 60) return c.json({ ttl_min: leftOf(login) / 60 })
  // Counted by person and not by login, so signing in anew opens no fresh count. `right` is
  // reached only once the proof has held, as each refusal leaves before it.
  const right = attempt({ [`move:${me.id}`]: 10 })
  // With the second factor on, only the code counts: a correct password alone is refused.
  if (me.second_factor?.on) {
    if (!code) throw new Refusal('کدِ دومرحله‌ای را بزن', 403)
    takeCode(me, code)
  } else if (!(await knowsPassword(me, given))) throw new Refusal('رمز درست نیست', 403)
  right()
  // Unlocked at second 1,000, the files are open until 1,600. At 1,545 only 55 seconds are left,
  // so a new request needs a new proof and then gets the full ten minutes.
  unlocked.set(login.id, seconds() + TTL_MIN * 60)
  note(c, 'admin.move_unlock')
  return c.json({ ttl_min: TTL_MIN })
})

api.get('/admin/move/file/:kind', async c => {
  const { login } = staff(c)
  const kind = c.req.param('kind')
  if (!leftOf(login)) throw new Refusal('برای دانلود، رمز را دوباره بزن', 403)
  if (kind !== 'bundle' && kind !== 'db') throw new Refusal('یافت نشد', 404)
  // When there is no copy yet, the name is undefined, matches nothing in `send` and ends in its
  // 404.
  return send(c, (await backups())[0]?.name, `vesk-${kind}.json`)
})
