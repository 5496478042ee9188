// What the demo world's people have done until now, for the staff's log.
import { byUsername } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { allEntries } from '../shop/ledger'
import { deeds, keep, toman, type Deed } from '../staff/log'

/**
 * Fills the staff's log from two sources: purchases and top-ups read from the ledger, and a short
 * list written by hand. Both are brought into the same shape, merged, sorted by time and kept one
 * by one. The ledger has to be filled before this runs, or the money part stays empty.
 */
const PHONE =
  'Mozilla/5.0 (Linux; Android 13; SM-A546E; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/124.0 Mobile Safari/537.36'
const LAPTOP = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64; rv:125.0) Gecko/20100101 Firefox/125.0'
const HOUR = 3600
const DAY = 24 * HOUR

/** Hours ago, who, and what. */
const LATELY: [
  ago: number,
  username: string,
  action: Deed['action'],
  cat: NonNullable<Deed['cat']>,
  text: string,
  device: string,
][] = [
  [2, 'reza', 'auth.login_failed', 'auth', 'با رمزِ اشتباه خواست وارد شود', LAPTOP],
  [1.9, 'reza', 'auth.login', 'auth', 'وارد شد', LAPTOP],
  [7, 'sara', 'chat.call', 'social', 'با رضا کریمی تماسِ تصویری داشت', PHONE],
  [26, 'mina', 'auth.register', 'auth', 'حساب ساخت', PHONE],
  [30, 'sara', 'vpn.rotate', 'svc', 'لینکِ sara_phone را عوض کرد', PHONE],
  [52, 'alex', 'privacy.update', 'auth', 'تنظیماتِ حریم خصوصی‌اش را عوض کرد', LAPTOP],
]

export function fillLog(): void {
  const staff = byUsername('admin')?.id
  // A log that already has entries is left as it is, and without the admin there would be nobody
  // to name as the approver of top-ups.
  if (deeds.list.size || !staff) return
  const money = allEntries().flatMap(({ user_id, kind, amount, note, created_at: at }): Omit<Deed, 'id'>[] => {
    // Gifts, their reversal and refunds leave no trace in this log.
    if (kind !== 'purchase' && kind !== 'topup') return []
    // Purchases are negative in the ledger, so the sign is turned for the text: -79,000 reads as
    // 79,000. The buyer acts in a purchase, the admin in a top-up.
    const bought = kind === 'purchase'
    return [
      {
        at,
        user_id,
        actor: bought ? user_id : staff,
        action: bought ? 'vpn.order' : 'wallet.topup_approve',
        cat: 'money',
        target: '',
        text: bought ? `«${note}» خرید، ${toman(-amount)}` : `کیف پولش ${toman(amount)} شارژ شد`,
        ...(bought && { device: PHONE, ip: '5.113.42.8' }),
      },
    ]
  })
  const lately = LATELY.flatMap(([ago, username, action, cat, text, device]): Omit<Deed, 'id'>[] => {
    const id = byUsername(username)?.id
    // Unknown names are skipped. A failed login still says whose account it was, but names no
    // actor.
    return !id
      ? []
      : [
          {
            at: Math.floor(seconds() - ago * HOUR),
            user_id: id,
            ...(action !== 'auth.login_failed' && { actor: id }),
            action,
            cat,
            target: '',
            text,
            device,
            ip: '89.43.16.201',
          },
        ]
  })
  // The two lists overlap in time, so they are sorted after merging, oldest first. Ledger entries
  // older than 90 days are dropped.
  for (const deed of [...money, ...lately]
    .filter(({ at }) => at > seconds() - 90 * DAY)
    .sort((one, other) => one.at - other.at))
    keep(deed)
}
