// What waits for the staff of the demo world.
import { accountOf, addAccount, byUsername, closedAccounts, type Account } from '../accounts/accounts'
import { askHelp, requests } from '../accounts/password-help'
import { allChats } from '../chats/chats'
import { threadOf } from '../chats/message-records'
import { report } from '../chats/reports'
import { stickers } from '../chats/stickers'
import { seconds } from '../ground/clock'
import { enter } from '../shop/ledger'
import { addPanel } from '../shop/panels'
import { lengthen, memberOf } from '../shop/pro'
import { apply } from '../shop/resellers'
import { broadcasts } from '../staff/broadcast'
import { close } from '../staff/people'

export function fillStaff(): void {
  if (requests().length || closedAccounts().length) return
  const [reza, mina, alex] = ['reza', 'mina', 'alex'].map(username => byUsername(username)!) as [
    Account,
    Account,
    Account,
  ]
  apply(mina, 'کنارِ دانشگاه کافی‌نت دارم و هر روز ده نفر سراغِ فیلترشکن را می‌گیرند.')
  askHelp({ username: reza.username, phone: '0912 000 0004', note: 'گوشیِ قبلی‌ام را دزدیدند. آخرین بار ۲۰ گیگ خریدم.' })
  askHelp({ username: 'minna', phone: '0912 000 0005', note: '' })
  for (const [reporter, reason] of [
    [mina, 'تبلیغِ پشتِ سرِ هم'],
    [alex, ''],
  ] as const) {
    const chat = allChats().find(({ type, members }) => type === 'group' && members[reporter.id])
    const message =
      chat &&
      threadOf(chat.id).findLast(
        ({ sender_id, type, id }) =>
          sender_id !== reporter.id &&
          accountOf(sender_id)?.role === 'user' &&
          type !== 'service' &&
          id > chat.members[reporter.id]!.from,
      )
    if (message) report(reporter, message.id, reason)
  }
  showTools(reza, mina, alex)
  for (const [username, display_name, toman] of [
    ['pouya_82', 'پویا', 0],
    ['neda_m', 'ندا محمدی', 45_000],
  ] as const) {
    const gone = addAccount({ username, display_name, phone: '', salt: '' })
    if (toman) enter(gone, 'topup', toman)
    close(undefined, gone)
  }
}

/** Something for each tool to show. */
function showTools(reza: Account, mina: Account, alex: Account): void {
  const DAY = 86_400
  lengthen(alex, { source: 'wallet', days: 90, price: 249_000 })
  lengthen(reza, { source: 'gift', days: 2, price: 99_000, actor: 'سارا احمدی' })
  lengthen(mina, { source: 'admin', days: 30, price: 0, actor: 'نیلوفر رضایی' })
  memberOf(mina).until = seconds() - 3 * DAY
  stickers.own[mina.id] = ['heart', 'tea'].map((name, at) => ({
    id: ++stickers.last,
    file_path: `/stickers/${name}.svg`,
    kind: 'sticker',
    shared: !at,
  }))
  broadcasts.list.push({
    by: 1,
    title: 'سرورهای تازهٔ آلمان',
    body: 'همین حالا وصل شو و فرقش را ببین',
    audience: 'active',
    channel: false,
    sent: 3,
    targeted: 4,
    created_at: seconds() - 5 * DAY,
  })
  addPanel({
    name: 'Helsinki 2',
    api_url: 'https://hel2.example:8443/panel',
    username: '',
    sub_sample: '',
    service_type: 'regular',
    type: 'hiddify',
    active: true,
    manual_only: true,
    has_token: true,
    has_password: false,
  })
}
