// Tells people that their days of the paid tier are running out, and that they are over.
import { later } from '../ground/clock'
import { isOn, setting } from '../ground/settings'
import { saveSoon } from '../ground/state'
import { daysLeft, isActive, notice, subscribers, type Member } from './pro'

/** Near enough to the end to be reminded of it. */
export const endsSoon = (member: Member): boolean =>
  isActive(member) && daysLeft(member) <= Math.max(1, Number(setting('pro_remind_days')) || 3)

const HOUR_MS = 3_600_000

/** Each hour: who is told some days before the end, on the last day, and after it; each once. */
function remind(): void {
  later(HOUR_MS, remind)
  if (!isOn('pro_enabled')) return
  for (const { person, member } of subscribers()) {
    const left = daysLeft(member)
    const step = !isActive(member) ? 'expired' : left <= 1 ? 'last' : endsSoon(member) ? 'soon' : ''
    if (!step || member.history.at(-1)!.source === 'revoke' || member.told === `${member.until}:${step}`) continue
    member.told = `${member.until}:${step}`
    if (step === 'expired') notice(person.id, 'expired', 'اشتراکِ پرو تمام شد', 'هر وقت خواستی از صفحهٔ پرو تمدیدش کن')
    else notice(person.id, 'expiring', 'اشتراکِ پرو رو به پایان است', `${left.toLocaleString('fa')} روز مانده`)
  }
  saveSoon()
}
later(HOUR_MS, remind)
