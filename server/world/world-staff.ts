// What waits for the staff of the demo world.
import { accountOf, addAccount, byUsername, closedAccounts, type Account } from '../accounts/accounts'
import { askHelp, requests } from '../accounts/password-help'
import { allChats } from '../chats/chats'
import { threadOf } from '../chats/message-records'
import { report } from '../chats/reports'
import { enter } from '../shop/ledger'
import { apply } from '../shop/resellers'
import { close } from '../staff/people'

export function fillStaff(): void {
  if (requests().length || closedAccounts().length) return
  const [reza, mina, alex] = ['reza', 'mina', 'alex'].map(username => byUsername(username)!) as [Account, Account, Account]
  apply(mina, 'کنارِ دانشگاه کافی‌نت دارم و هر روز ده نفر سراغِ فیلترشکن را می‌گیرند.')
  askHelp({ username: reza.username, phone: '0912 000 0004', note: 'گوشیِ قبلی‌ام را دزدیدند. آخرین بار ۲۰ گیگ خریدم.' })
  askHelp({ username: 'minna', phone: '0912 000 0005', note: '' })
  for (const [reporter, reason] of [[mina, 'تبلیغِ پشتِ سرِ هم'], [alex, '']] as const) {
    const chat = allChats().find(({ type, members }) => type === 'group' && members[reporter.id])
    const message = chat && threadOf(chat.id).findLast(({ sender_id, type, id }) => sender_id !== reporter.id && accountOf(sender_id)?.role === 'user' && type !== 'service' && id > chat.members[reporter.id]!.from)
    if (message) report(reporter, message.id, reason)
  }
  for (const [username, display_name, toman] of [['pouya_82', 'پویا', 0], ['neda_m', 'ندا محمدی', 45_000]] as const) {
    const gone = addAccount({ username, display_name, phone: '', salt: '' })
    if (toman) enter(gone, 'topup', toman)
    close(undefined, gone)
  }
}
