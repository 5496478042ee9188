// The card that says something good has happened.
import { deviceMemory } from '../core/device'
import { $ } from '../core/dom'
import { fmtToman } from '../core/format'
import { element, html, type Markup } from '../core/markup'
import { api } from '../core/net/api'
import { haptic } from '../core/shell'
import { S } from '../core/state'
import { SET_IC } from '../core/ui/icons'
import './celebration.css'

export interface Celebration {
  title?: string
  sub?: string
  icon?: Markup
  /** One of the colours that store cards wear. */
  tone?: string
  /** Taps reach what lies under the card. */
  passive?: boolean
  /** How long it stays. */
  ms?: number
}

const LEAVING_MS = 300

/** Shows the card; the promise settles when it is gone. */
export function rewardPopup({
  title = 'هدیه‌ات فعال شد!',
  sub,
  icon = SET_IC.gift,
  tone = 'violet',
  passive = false,
  ms = 2600,
}: Celebration = {}): Promise<void> {
  $('.rw-ov')?.remove()
  const bits = Array.from(
    { length: 16 },
    (_, i) => html`
      <i class="bit-${i % 4}" style="--angle: ${i * 22.5}deg; --far: ${78 + 16 * (i % 3)}px"></i>
    `,
  )
  const cover = element(html`
    <div class="rw-ov ${tone}${passive && ' passive'}" role="status">
      <div class="rw-card">
        <span class="rw-badge">
          <span class="rw-glow"></span>
          ${bits}
          <svg viewBox="0 0 120 120" aria-hidden="true"><circle cx="60" cy="60" r="54" /></svg>
          ${icon}
        </span>
        <b>${title}</b>
        ${
          sub &&
          html`
            <p>${sub}</p>
          `
        }
      </div>
    </div>
  `)
  document.body.append(cover)
  haptic()
  return new Promise(resolve => {
    let leaving = false
    const leave = (): void => {
      if (leaving) return
      leaving = true
      cover.classList.add('leaving')
      setTimeout(() => {
        cover.remove()
        resolve()
      }, LEAVING_MS)
    }
    if (!passive) cover.onclick = leave
    setTimeout(leave, ms)
  })
}

export function giftBurst(title?: string, line = 'اکانت تست رایگان آماده‌ست 🎉', icon?: Markup): void {
  void rewardPopup({ title, sub: line, icon, passive: true, ms: 2200 })
}

interface Entry {
  kind: string
  amount: number
  created_at: number
}

/** Celebrates a referral's reward once. What an account finds at its first look on this device is old news. */
export function checkRewardCelebration(): false {
  if (S.me && !S.guest)
    celebrateReward(S.me.id).catch(() => {
      /* the next start asks again */
    })
  // Nothing stands on screen yet, and what may come takes no taps.
  return false
}

async function celebrateReward(me: number): Promise<void> {
  // A reward comes as money.
  const balance = `reward_balance:${me}`
  const now = String(S.me!.wallet_balance)
  if (deviceMemory.get(balance) === now) return
  const { transactions = [] } = await api<{ transactions?: Entry[] }>('/reports')
  const reward = transactions.find(({ kind, amount }) => kind === 'referral' && amount > 0)
  if (S.me?.id !== me) return
  deviceMemory.set(balance, now)
  const place = `reward_seen:${me}`
  // "No reward yet" is stored as well: otherwise the first look would find the first reward, and take it for an old one.
  const key = `ref:${reward?.created_at}:${reward?.amount}`
  const seen = deviceMemory.get(place)
  if (seen === key || !deviceMemory.set(place, key) || !seen || !reward) return
  giftBurst('🎉 پاداشِ دعوت!', `${fmtToman(reward.amount)} بابتِ دعوتِ دوستت به کیف‌پولت اضافه شد`, SET_IC.gift)
}
