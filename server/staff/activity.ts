// What staff read of people's lives here: one person's log or everybody's, newest first, by its kind or by words.
import { deviceLabel } from '../../src/core/device-label'
import { normSearch } from '../../src/core/text'
import { accountOf, admin, onWipe } from '../accounts/accounts'
import { api, done, type Asked } from '../ground/api'
import { bodyOf, idIn, maybe, oneOf, text, whole } from '../ground/checks'
import { inIran, later, seconds } from '../ground/clock'
import { amount, change, declareSettings } from '../ground/settings'
import { onLoad, saveSoon } from '../ground/state'
import { deeds, note, type Deed } from './log'

// Turns stored deeds into a timeline for staff and lets it shrink with age. The JSON page and the
// plain text both draw on one generator, which walks the deeds backwards, filters them and shapes
// each into an entry; the page stops pulling once it is full, the text takes whatever comes. The
// same handlers serve one person or everybody, depending on whether the path holds an id. The
// hourly round, a changed term and the wipe of an account all end in `forget`, which drops a deed
// or only strips its text.
declareSettings({ activity_keep_days: '90' })
const DAY = 86_400
const PAGE = 40

/** By the beginning of a deed's name; the first that fits counts. */
const SIGNS: [beginning: string, sign: string][] = [
  ['auth.login_failed', '🔐'],
  ['auth.login', '🔑'],
  ['auth.register', '👋'],
  ['auth.logout', '🚪'],
  ['admin.logout', '🚪'],
  ['auth.', '🔐'],
  ['privacy.', '👁'],
  ['vpn.order', '🛒'],
  ['vpn.bulk', '🛒'],
  ['vpn.renew', '♻️'],
  ['vpn.autorenew', '♻️'],
  ['vpn.test', '🎁'],
  ['vpn.', '🌐'],
  ['wallet.', '💳'],
  ['admin.refund', '💳'],
  ['pro.grant', '🎁'],
  ['pro.', '✦'],
  ['shop.', '🛍'],
  ['reseller.', '🤝'],
  ['chat.call', '📞'],
  ['chat.', '💬'],
  ['report.', '🚩'],
  ['user.block', '⛔'],
  ['admin.svc', '🌐'],
  ['admin.dm', '✉️'],
  ['admin.', '🛠'],
]

interface Entry {
  at: number
  text: string
  icon?: string | undefined
  cat: Deed['cat']
  device?: string
  ip?: string
  by?: { username: string }
  sys?: true
  user?: { id: number; display_name: string; username: string }
}

function entryOf({ at, action, cat, actor, user_id, ip, device, text: words = '' }: Deed, everybodys: boolean): Entry {
  // Set when somebody other than the person did it: with actor 7 and user 3 it is account 7, and
  // the device and address, being those of 7, are left out. Only an admin is then named in `by`.
  const staff = actor && actor !== user_id ? accountOf(actor) : undefined
  // The `!` holds because `asked` passes over deeds without a `user_id` before it comes here.
  const owner = accountOf(user_id!)
  return {
    at,
    text: words,
    cat,
    icon: SIGNS.find(([beginning]) => action.startsWith(beginning))?.[1],
    // What somebody else did says nothing about the person's own device.
    ...(!staff && { ...(device && { device: deviceLabel(device) }), ...(ip && { ip }) }),
    ...(staff?.role === 'admin' && { by: { username: staff.username } }),
    ...(!actor && !ip && { sys: true as const }),
    ...(everybodys && owner && { user: { id: owner.id, display_name: owner.display_name, username: owner.username } }),
  }
}

/** Sums are written with separators and searched without. */
const folded = (words: string): string => normSearch(words).replace(/[٬,]/g, '')

function* asked(c: Asked): Generator<{ id: number; entry: Entry }> {
  const person = c.req.param('id') ? idIn(c) : undefined
  const kind = maybe(oneOf('auth', 'money', 'svc', 'social', 'admin'))(c.req.query('kind'))
  const sought = folded((maybe(text(200))(c.req.query('q')) ?? '').trim())
  // A missing, unreadable or zero `before` becomes Infinity, so the walk starts at the newest
  // deed.
  const before = Number(c.req.query('before')) || Infinity
  // Newest first holds as long as the list keeps deeds in the order of their ids; nothing is
  // sorted here.
  for (const deed of [...deeds.list.values()].reverse()) {
    if (
      deed.id >= before ||
      !deed.text ||
      !deed.user_id ||
      (person && deed.user_id !== person) ||
      (kind && deed.cat !== kind)
    )
      continue
    const entry = entryOf(deed, !person)
    const { user, by } = entry
    // The owner is filled in only in everybody's log, so within one person's log their own name
    // finds nothing.
    const words = [entry.text, entry.device, entry.ip, by?.username, user?.display_name, user?.username].join(' ')
    if (folded(words).includes(sought)) yield { id: deed.id, entry }
  }
}

function page(c: Asked): Response {
  admin(c)
  const limit = maybe(whole(1, 100))(Number(c.req.query('limit')) || undefined) ?? PAGE
  const items: Entry[] = []
  let last = 0
  let next = 0
  for (const { id, entry } of asked(c)) {
    // One entry more than the page holds is pulled, just to learn whether there is more. With a
    // limit of 2 and ids 9, 7 and 4, the page holds 9 and 7, and `next` is 7: asking again with
    // `before=7` begins at 4. When nothing is left, `next` stays 0.
    if (items.length === limit) {
      next = last
      break
    }
    items.push(entry)
    last = id
  }
  return c.json({ items, next, keep_days: amount('activity_keep_days') })
}

const MOMENT = { year: 'numeric', month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' } as const

function asText(c: Asked): Response {
  admin(c)
  const lines = [...asked(c)].map(({ entry: { at, text: words, device, ip, by, sys, user } }) =>
    [
      inIran(at * 1000, 'fa-IR-u-ca-persian', MOMENT),
      [user && `${user.display_name} (@${user.username})`, words].filter(Boolean).join(' '),
      device,
      ip && `IP ${ip}`,
      by && `توسطِ مدیر @${by.username}`,
      sys && 'خودکار',
    ]
      .filter(Boolean)
      .join(' · '),
  )
  return c.text(lines.join('\n'))
}

for (const whose of ['/admin', '/admin/users/:id']) {
  api.get(`${whose}/activity`, page)
  api.get(`${whose}/activity.txt`, asText)
}

/** Of what staff did to people the bare record stays, so that nobody can wipe their own traces. */
function forget(deed: Deed): void {
  if (!deed.actor || deed.actor === deed.user_id) deeds.forget(deed)
  else if (deed.text) {
    // Without its text the deed vanishes from this log, as `asked` skips it, while the audit can
    // still list it.
    delete deed.text
    deeds.changed(deed)
  }
}

function forgetOld(): void {
  // With 90 days the border lies 90 × 86,400 = 7,776,000 seconds back; a deed exactly on it stays.
  const from = seconds() - amount('activity_keep_days') * DAY
  for (const deed of deeds.list.values()) if (deed.at < from) forget(deed)
}

onWipe.push(({ id }) => {
  // Age plays no part here: a wiped person's deeds go through `forget` at once.
  for (const deed of deeds.list.values()) if (deed.user_id === id) forget(deed)
})

const HOUR_MS = 3_600_000
function forgetHourly(): void {
  forgetOld()
  saveSoon()
  later(HOUR_MS, forgetHourly)
}
onLoad.push(forgetHourly)

api.post('/admin/activity/settings', async c => {
  admin(c)
  const { keep_days } = await bodyOf(c, { keep_days: whole(1, 3650) })
  if (keep_days === amount('activity_keep_days')) return done(c)
  change({ activity_keep_days: String(keep_days) })
  note(c, 'admin.settings', { target: `activity_keep_days:${keep_days}` })
  // A shorter term takes effect now and not with the next hourly round. A longer one brings
  // nothing back.
  forgetOld()
  return done(c)
})
