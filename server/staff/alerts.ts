// What staff should hear of at once: it is told on their open pages, and kept until they have looked and after.
import { accountOf, admin } from '../accounts/accounts'
import { api, done } from '../ground/api'
import { seconds } from '../ground/clock'
import { onlineNow, tell } from '../ground/realtime'
import { table } from '../ground/state'
import { countsFor } from './needs'

/** Its heading, as staff read it; the console knows an icon for most. */
export type AlertKind =
  | 'پنل'
  | 'خریدِ ناموفق'
  | 'خرید موفق'
  | 'شارژ خودکار'
  | 'کاربر جدید'
  | 'مشکوک به فیک'
  | 'درخواست شارژ'
  | 'تیکت جدید'
  | 'پاسخِ تیکت'
  | 'بازسازی سرویس'
  | 'همگام‌سازیِ پنل'
  | 'اکسپلورر رمزارز در دسترس نیست'
  | 'فضای دیسک'
  | 'گزارش تخلف'
  | 'درخواست نمایندگی'
  | 'سفارش خدمات'
  | 'پیامِ سفارش'
  | 'بازیابی رمز'
interface Alert {
  id: number
  kind: AlertKind
  text: string
  created_at: number
  seen: boolean
  user_id?: number
}

const alerts = table('alerts', () => ({ last: 0, list: {} as Record<number, Alert> }))
const isNew = ({ seen }: Alert): boolean => !seen
/** Good to know; nobody has to do anything. */
const NEWS: readonly AlertKind[] = ['کاربر جدید', 'خرید موفق', 'شارژ خودکار', 'همگام‌سازیِ پنل']
/** Alerts about things that wait in a queue of their own, which counts them. */
const QUEUED: readonly AlertKind[] = [
  'درخواست شارژ',
  'تیکت جدید',
  'پاسخِ تیکت',
  'گزارش تخلف',
  'درخواست نمایندگی',
  'سفارش خدمات',
  'بازیابی رمز',
  'پنل',
]
countsFor(
  'alerts',
  () =>
    Object.values(alerts.list).filter(
      alert => isNew(alert) && !NEWS.includes(alert.kind) && !QUEUED.includes(alert.kind),
    ).length,
)
const KEPT = 500

/** Who did it knows already. One deed for thousands of people comes here as often, so only those who are there are looked through. */
function tellStaff(event: 'admin:alert' | 'admin:deed', payload: object, but?: number): void {
  const there = onlineNow().filter(id => id !== but && accountOf(id)?.role === 'admin')
  tell(there, event, payload)
}

/** Something about this person has changed, which staff may have on screen: it is read anew there, without a word. */
export function staffLook(userId?: number, by?: number): void {
  tellStaff('admin:deed', { user_id: userId }, by)
}

/** `userId` is whom it is about: a tap leads to their file. */
export function alertStaff(kind: AlertKind, text: string, userId?: number, at = seconds()): void {
  const id = ++alerts.last
  alerts.list[id] = { id, kind, text, created_at: at, seen: false, ...(userId && { user_id: userId }) }
  delete alerts.list[id - KEPT]
  const who = userId && accountOf(userId)?.display_name
  tellStaff('admin:alert', {
    title: kind,
    body: who ? `${who} · ${text}` : text,
    news: NEWS.includes(kind),
    user_id: userId,
  })
}

/** Those from before a moment. */
export function seeAlerts(before = Infinity): void {
  for (const alert of Object.values(alerts.list)) if (alert.created_at < before) alert.seen = true
}

api.get('/admin/alerts', c => {
  admin(c)
  const all = Object.values(alerts.list).sort((one, other) => other.created_at - one.created_at || other.id - one.id)
  const wanted = c.req.query('kind')
  return c.json({
    total: all.length,
    unseen: all.filter(isNew).length,
    kinds: [...new Set(all.map(({ kind }) => kind))].map(kind => {
      const those = all.filter(alert => alert.kind === kind)
      return { kind, n: those.length, unseen: those.filter(isNew).length }
    }),
    alerts: all
      .filter(({ kind }) => !wanted || kind === wanted)
      .map(alert => ({ ...alert, who: alert.user_id && accountOf(alert.user_id)?.display_name })),
  })
})

api.post('/admin/alerts/seen', c => {
  admin(c)
  seeAlerts()
  return done(c)
})
