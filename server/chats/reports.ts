// What people report about others' messages, and what staff decide.
import { accountOf, admin, signedIn, type Account } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, id, idIn, oneOf, text } from '../ground/checks'
import { seconds } from '../ground/clock'
import { table } from '../ground/state'
import { note } from '../staff/log'
import { alertStaff } from '../staff/alerts'
import { countsFor } from '../staff/needs'
import { setBanned } from '../staff/people'
import { chatOf, type Chat } from './chats'
import { findMessage } from './message-changes'
import { messageOf, type StoredMessage } from './message-records'
import { remove } from './message-send'

/**
 * A report without a verdict is open. These are also the actions that the resolve route accepts.
 */
type Verdict = 'delete_message' | 'ban_user' | 'dismiss'
/**
 * by and whom are ids, and names are looked up only when staff read the list. The report therefore
 * follows a changed username.
 */
interface Report {
  id: number
  by: number
  message_id: number
  /** Who wrote it, and what staff get to read of it: both outlive the message. */
  whom: number
  detail: string
  reason: string
  at: number
  verdict?: Verdict
}
/**
 * last only grows and the reports stay in the list with their verdicts, so a number is not given
 * out twice.
 */
const reports = table('reports', () => ({ last: 0, list: {} as Record<number, Report> }))

const open = (): Report[] => Object.values(reports.list).filter(({ verdict }) => !verdict)
countsFor('reports', () => open().length)

const KINDS: Record<string, string> = {
  image: 'عکس',
  video: 'ویدیو',
  voice: 'پیام صوتی',
  videonote: 'پیام ویدیویی',
  file: 'فایل',
  sticker: 'استیکر',
  poll: 'نظرسنجی',
}

/** A sealed message can't be read here: then it is named by its place alone. */
function detailOf(chat: Chat, { enc, type, text: words }: StoredMessage): string {
  const place = chat.type === 'private' ? 'گفتگوی خصوصی' : `«${chat.title}»`
  // Own words come first, cut to 300 characters, then the kind, then the phrase for a sealed
  // message. A sealed image in a group becomes the word for photo followed by the group's title.
  return `${!enc && words.trim() ? words.trim().slice(0, 300) : (KINDS[type] ?? 'پیامِ رمزشده')} · در ${place}`
}

/** Gives its number when it is a new one. */
export function report(me: Account, messageId: number, reason: string): number | undefined {
  const { chat, message } = findMessage(me, messageId)
  // Only open reports count as a repeat. After a verdict the same person can report the same
  // message again under a new number.
  const before = open().find(({ by, message_id }) => by === me.id && message_id === messageId)
  if (before) {
    Object.assign(before, { reason, at: seconds() })
    return undefined
  }
  // Counted up before use, so the first number is 1. The route tells a new report from a renewed
  // one by whether the number is truthy, and 0 would break that.
  const number = ++reports.last
  reports.list[number] = {
    id: number,
    by: me.id,
    message_id: messageId,
    whom: message.sender_id,
    detail: detailOf(chat, message),
    reason,
    at: seconds(),
  }
  return number
}

api.post('/reports', async c => {
  const { me } = signedIn(c)
  const { target_id, reason } = await bodyOf(c, { target_type: oneOf('message'), target_id: id, reason: text(2000) })
  const number = report(me, target_id, reason.trim())
  // A renewed report is neither logged nor announced, so repeating it does not alert staff each
  // time.
  if (number) {
    note(c, 'report.create', { user: me, target: number, text: 'پیامی را گزارش کرد' })
    alertStaff('گزارش تخلف', reason.trim().slice(0, 120), me.id)
  }
  return done(c)
})

/**
 * An empty name stands for an account that is missing or closed.
 */
const nameOf = (userId: number): string => {
  const person = accountOf(userId)
  return person && !person.closed ? person.username : ''
}

api.get('/admin/reports', c => {
  admin(c)
  // Whole-number keys come out in rising order, so reversing them puts the newest report first.
  return c.json({
    reports: Object.values(reports.list)
      .reverse()
      .map(({ id: number, by, message_id, whom, detail, reason, at, verdict }) => ({
        id: number,
        status: verdict ? 'resolved' : 'open',
        target_type: 'message',
        target_id: message_id,
        target_user: nameOf(whom),
        detail,
        reason,
        reporter: nameOf(by),
        created_at: at,
      })),
  })
})

const WORDS: Record<Verdict, string> = {
  delete_message: 'پیامش پس از گزارش حذف شد',
  ban_user: 'پس از گزارش مسدود شد',
  dismiss: 'گزارش از او کنار گذاشته شد',
}

api.post('/admin/reports/:id/resolve', async c => {
  const me = admin(c)
  const report = reports.list[idIn(c)]
  const { action } = await bodyOf(c, { action: oneOf('delete_message', 'ban_user', 'dismiss') })
  if (!report) throw new Refusal('این گزارش پیدا نشد', 404)
  // Asked for again, because the answer got lost.
  if (report.verdict === action) return done(c)
  // Reached only with a different verdict than the one given, as the same one has returned above.
  if (report.verdict) throw new Refusal('این گزارش قبلاً رسیدگی شده', 409)
  const person: Account | undefined = accountOf(report.whom)
  if (action === 'ban_user') {
    // These refusals come before any verdict is written, so a ban that can't be carried out leaves
    // the report open.
    if (!person || person.closed) throw new Refusal('این حساب دیگر نیست', 404)
    if (person === me || person.role === 'admin') throw new Refusal('مدیر از اینجا مسدود نمی‌شود', 403)
    setBanned(c, person, true)
  }
  // The message may be gone already, deleted by its writer for instance. Then there is nothing to
  // remove, but the verdict still closes the report.
  const message = messageOf(report.message_id)
  if (action === 'delete_message' && message && chatOf(message.chat_id)) remove(message)
  // Others may have reported the same message: with it gone nothing is left to decide.
  for (const one of open())
    if (one === report || (action === 'delete_message' && one.message_id === report.message_id)) one.verdict = action
  // The log names the person only if the account is found; spreading undefined adds no field.
  note(c, 'report.resolve', { ...(person && { user: person }), target: report.id, text: WORDS[action] })
  return done(c)
})
