// What the service itself tells people of their VPN: before it runs out, and after it ended. Never at night, and never too often.
import type { PushPayload } from '../../src/core/pure/push-payload'
import { admin, everybody, type Account } from '../accounts/accounts'
import { api } from '../ground/api'
import { inIran, later, now, seconds } from '../ground/clock'
import { push } from '../ground/push'
import { amount, commaList, declareSettings, isOn, setting } from '../ground/settings'
import { saveSoon, table } from '../ground/state'
import { clientOf, GB } from '../shop/panel'
import { onOwnRenewal, renewsFor } from '../shop/renewals'
import { connects, servicesOf } from '../shop/services'
import { toman } from './log'
import { isNumber, isSwitch, isText, staffSettings, type SettingCheck } from './settings'

/**
 * Values are kept as text, numbers and switches included; amount, isOn and commaList turn them
 * into what the code needs.
 */
const NOTICES = {
  notif_quiet: '1',
  notif_quiet_from: '23',
  notif_quiet_to: '9',
  notif_cap_service: '3',
  notif_cap_promo: '1',
  notif_expiry_ladder: '72,24,6',
  notif_vol_ladder: '5,1,0.2',
  push_inhouse: '0',
}
const WINBACK = {
  winback_on: '0',
  winback_after_days: '3',
  winback_every_days: '7',
  winback_max: '3',
  winback_include_never: '0',
  winback_title_1: '',
  winback_title_2: '',
  winback_title_3: '',
  winback_body_1: '',
  winback_body_2: '',
  winback_body_3: '',
}
declareSettings({ ...NOTICES, ...WINBACK })

/**
 * Gives false when the text is fine and the message when it isn't. One to six numbers parted by
 * bare commas pass: "5,1,0.2" does, "5, 1" and "5," don't.
 */
const isLadder: SettingCheck = text =>
  !/^\d+(\.\d+)?(,\d+(\.\d+)?){0,5}$/.test(text) && 'هر هشدار دست‌کم یک عدد لازم دارد'
const isTitle = isText(100)
const isBody = isText(300)
// winback_max ends at 3 because WORDS and the title and body settings hold three messages; a
// higher limit would let afterTheEnd read past them.
staffSettings({
  notif_quiet: isSwitch,
  notif_quiet_from: isNumber(0, 23),
  notif_quiet_to: isNumber(0, 23),
  notif_cap_service: isNumber(1, 20),
  notif_cap_promo: isNumber(1, 10),
  notif_expiry_ladder: isLadder,
  notif_vol_ladder: isLadder,
  push_inhouse: isSwitch,
  winback_on: isSwitch,
  winback_after_days: isNumber(0, 90),
  winback_every_days: isNumber(1, 90),
  winback_max: isNumber(1, 3),
  winback_include_never: isSwitch,
  winback_title_1: isTitle,
  winback_title_2: isTitle,
  winback_title_3: isTitle,
  winback_body_1: isBody,
  winback_body_2: isBody,
  winback_body_3: isBody,
})

api.get('/admin/notif-settings', c => {
  admin(c)
  return c.json(Object.fromEntries(Object.keys({ ...NOTICES, ...WINBACK }).map(key => [key, setting(key)])))
})

/**
 * service and promo count what was sent on day and start again with the next; steps, waiting and
 * winback outlast it.
 */
interface Told {
  day: string
  service: number
  promo: number
  /** The steps that a service has passed: each is told of once. */
  steps: string[]
  /** What happened in the night. */
  waiting?: PushPayload[]
  winback: { count: number; at: number }
}
const told = table('reminded', (): Record<number, Told> => ({}))

const tehran = (options: Intl.DateTimeFormatOptions): string => inIran(now(), 'en-CA', options)

function isQuiet(): boolean {
  const hour = Number(tehran({ hour: '2-digit', hourCycle: 'h23' }))
  const from = amount('notif_quiet_from')
  const to = amount('notif_quiet_to')
  // A window may run over midnight. From 23 to 9, the hours 23 and 2 are quiet and 9 no longer is;
  // from 13 to 15 both bounds must hold. Equal hours mean no quiet time at all.
  return isOn('notif_quiet') && (from < to ? hour >= from && hour < to : from > to && (hour >= from || hour < to))
}

function toldOf(person: Account): Told {
  const day = tehran({ dateStyle: 'short' })
  const one = (told[person.id] ??= { day, service: 0, promo: 0, steps: [], winback: { count: 0, at: 0 } })
  // The date is that of Iran, so the daily limits start anew at midnight there, wherever the
  // server runs.
  if (one.day !== day) Object.assign(one, { day, service: 0, promo: 0 })
  return one
}

/** The lowest step of a ladder that what is left has reached. */
const stepOf = (ladder: string, left: number): number | undefined =>
  commaList(ladder)
    .map(Number)
    .filter(step => left <= step)
    .sort((one, other) => one - other)[0]

const ENDS = 'سرویست رو به پایان است'

function beforeTheEnd(person: Account, one: Told): void {
  for (const service of servicesOf(person).filter(connects)) {
    const { id, email, expiry_at, gb } = service
    const client = clientOf(id)
    // Without an expiry or a volume limit what is left is Infinity, which reaches no step, so that
    // kind of warning falls away.
    const hours = expiry_at ? (expiry_at - seconds()) / 3600 : Infinity
    const left = gb && client ? (client.limit - client.used) / GB : Infinity
    const inTime = stepOf('notif_expiry_ladder', hours)
    const inVolume = stepOf('notif_vol_ladder', left)
    const price = renewsFor(person, service)
    const [heading, comes] =
      price === undefined
        ? [ENDS, 'تمام می‌شود']
        : ['سرویست خودکار تمدید می‌شود', `با ${toman(price)} از کیف پولت تمدید می‌شود`]
    for (const [step, name, title, body] of [
      [
        inTime,
        `${id}:${expiry_at}:h${inTime}`,
        heading,
        `سرویسِ ${email} تا ${Math.max(1, Math.round(hours)).toLocaleString('fa')} ساعتِ دیگر ${comes}`,
      ],
      [
        inVolume,
        `${id}:${expiry_at}:v${inVolume}`,
        ENDS,
        `از حجمِ ${email} ${left.toLocaleString('fa', { maximumFractionDigits: 1 })} گیگ مانده`,
      ],
    ] as const) {
      // The daily limit is shared by all of a person's services. A step held back by it isn't
      // recorded, so a later run can still tell of it. As the name holds expiry_at, a new expiry
      // lets the same steps be told again.
      if (step === undefined || one.steps.includes(name) || one.service >= amount('notif_cap_service')) continue
      // Keeps the last 60 names, so the list doesn't grow without end.
      one.steps = [...one.steps, name].slice(-60)
      one.service++
      push(person.id, { title, body, go: 'home' })
    }
  }
}

/** No page says it, so who looks at the app gets it too. */
function tellWhatWaits({ id }: Account, { waiting = [] }: Told): void {
  // splice empties the stored list itself while handing out its contents, so no notice goes out
  // twice.
  for (const notice of waiting.splice(0)) push(id, notice, true)
}
onOwnRenewal.push((owner, { email, price }) => {
  const one = toldOf(owner)
  const body = `${toman(price)} از کیف پولت برای ${email} کم شد`
  // Always queued first, even by day: at night it stays for remind to send, otherwise the next
  // line sends it at once.
  one.waiting = [...(one.waiting ?? []), { title: 'سرویست خودکار تمدید شد', body, go: 'home' }]
  if (!isQuiet()) tellWhatWaits(owner, one)
})

const DAY = 86_400
const WORDS = [
  ['🌐 دلمون برات تنگ شده', '{name} جان، سرویست {days} روزه تموم شده. هر وقت خواستی، تمدیدش یک لمسه.'],
  ['⚡️ هنوز منتظرتیم', 'سرویسِ {name} {days} روزه غیرفعاله. با همون لینک دوباره وصل شو.'],
  ['🎁 آخرین یادآوری', 'این آخرین پیامِ ماست {name} جان. {days} روز گذشته و جات خالیه.'],
] as const

function afterTheEnd(person: Account, one: Told): void {
  const own = servicesOf(person)
  const ended = own.map(service => (connects(service) ? Infinity : (service.expiry_at ?? 0)))
  // The service that ended last sets the date, and a single one that still connects makes it
  // Infinity. Who never had a service counts from the day they joined, if the setting allows it.
  const since = own.length ? Math.max(...ended) : isOn('winback_include_never') ? person.created_at : Infinity
  if (since === Infinity) {
    // Starts the series over, so somebody who renews and later lets it end again gets the first
    // message first.
    one.winback = { count: 0, at: 0 }
    return
  }
  const { count, at } = one.winback
  const days = Math.floor((seconds() - since) / DAY)
  // With 3 days, every 7 and at most 3, messages come at the earliest 3, 10 and 17 days after the
  // end. The initial at of 0 lies so far back that the first needn't wait.
  if (
    days < amount('winback_after_days') ||
    count >= amount('winback_max') ||
    seconds() - at < amount('winback_every_days') * DAY ||
    one.promo >= amount('notif_cap_promo')
  )
    return
  // count is how many were already sent, so it is the index of the next one, while the settings
  // are numbered from 1.
  const [title, body] = WORDS[count]!
  const fill = (words: string): string =>
    words.replaceAll('{name}', person.display_name).replaceAll('{days}', days.toLocaleString('fa'))
  push(person.id, {
    title: fill(setting(`winback_title_${count + 1}`) || title),
    body: fill(setting(`winback_body_${count + 1}`) || body),
    go: 'store',
  })
  one.winback = { count: count + 1, at: seconds() }
  one.promo++
}

const HOUR_MS = 3_600_000
/** Each hour. What falls into the night waits for the morning. */
function remind(): void {
  // Sets the next run before doing anything, so neither a quiet hour nor an error further down
  // ends the chain.
  later(HOUR_MS, remind)
  if (isQuiet()) return
  for (const person of everybody()) {
    const one = toldOf(person)
    // What waited goes out first and isn't counted towards the daily limit that beforeTheEnd
    // keeps.
    tellWhatWaits(person, one)
    beforeTheEnd(person, one)
    if (isOn('winback_on')) afterTheEnd(person, one)
  }
  saveSoon()
}
later(HOUR_MS, remind)
