// What staff are alerted to without anybody asking: newcomers, sales, and whatever stops working.
import { everybody, onSignUp } from '../accounts/accounts'
import { later } from '../ground/clock'
import { saveSoon } from '../ground/state'
import { onEntry } from '../shop/ledger'
import { panelAnswers } from '../shop/panel'
import { downPanels } from '../shop/panels'
import { alertStaff } from './alerts'
import { countsFor } from './needs'
import { diskUsed, panelsDown } from './overview'

// Turns sign-ups, purchases and failing equipment into alerts for staff. Sign-ups and ledger
// entries arrive through hooks, while the main panel and the disk are looked at each minute. Those
// troubles are told when they begin, not on each look. What was told is held in memory, so a
// restart tells of a lasting trouble again.
onSignUp.push(account => {
  alertStaff('کاربر جدید', `@${account.username}`, account.id)
  // Whoever invites themselves earns the reward for it.
  const twin = account.referral && everybody().find(other => other !== account && other.phone === account.phone)
  if (twin) alertStaff('مشکوک به فیک', `با دعوت آمده، ولی شماره‌اش همان شمارهٔ @${twin.username} است`, account.id)
})

onEntry.push((account, { kind, note, amount, created_at }) => {
  // A purchase is booked as a negative sum, hence the minus in the text: −79,000 reads as 79,000.
  // One that cost nothing raises no alert.
  if (kind === 'purchase' && amount)
    alertStaff('خرید موفق', `${note} · ${(-amount).toLocaleString('fa')} تومان`, account.id, created_at)
})

panelsDown.push(downPanels)
countsFor('panels_down', () => downPanels().length)

const MINUTE_MS = 60_000
const NEARLY_FULL = 90
/** What is wrong now and was told already. */
const told = new Set<string>()

/**
 * Told again only after it was gone in between: with the disk at 91, 91, 88 and 92 percent, the
 * first and the last look raise an alert.
 */
function once(trouble: string, isThere: boolean, tellIt: () => void): void {
  if (isThere && !told.has(trouble)) tellIt()
  if (isThere) told.add(trouble)
  else told.delete(trouble)
}

function look(): void {
  // Set before the checks, so an error in one of them doesn't end the watch.
  later(MINUTE_MS, look)
  const full = diskUsed()
  once('panel', !panelAnswers(), () => alertStaff('پنل', 'سرور اصلی جواب نمی‌دهد: خرید و تمدید ممکن نیست'))
  once('disk', full >= NEARLY_FULL, () =>
    alertStaff('فضای دیسک', `${full.toLocaleString('fa')}٪ پر است — جا باز کن یا دیسک اضافه کن`),
  )
  saveSoon()
}
later(MINUTE_MS, look)
