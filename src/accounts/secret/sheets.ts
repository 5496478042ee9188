// The two sheets of a secret chat: is nobody in between, and when do messages destroy themselves.
export { acceptSecretChat, startSecretChat } from './invitations'
import { firstPeer, publicHalfAt, SECRET } from './keys'
import { keepSecretChat, SECRET_TTL_LABELS } from './list'
import { app } from '../../core/app'
import { $$ } from '../../core/dom'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { guardTap } from '../../core/ui/guard'
import { SET_IC } from '../../core/ui/icons'
import { closeSheet, sheet } from '../../core/ui/sheet'
import '../../core/ui/sheet-parts.css'
import './secret.css'

const ELSEWHERE = 'کلیدِ این گفتگو روی دستگاهِ دیگری است؛ پیام‌ها فقط همان‌جا باز می‌شوند.'
const REPLACED =
  'سرور به‌جای کلیدِ این دستگاه کلیدِ دیگری نشان می‌دهد؛ شاید کسی وسط باشد. این چت را حذف کن و از نو شروع کن.'

export async function secretVerifySheet(chatId: number): Promise<void> {
  const chat = S.secret!.get(chatId)
  if (!chat) return
  // Of the keys in use: the server's word would show both the same picture with somebody in between.
  const own = await publicHalfAt(chatId)
  const replaced = own !== chat.my_pub
  const signs = replaced ? null : await SECRET.fingerprint(own, await firstPeer(chatId))
  sheet(html`
    <h2>🔒 تأییدِ رمزنگاری</h2>
    ${
      !replaced &&
      html`
        <p class="muted">
          این تصویرِ کلیدِ این گفتگوست. اگر روی گوشیِ
          <bdi>${chat.peer?.display_name || 'مخاطب'}</bdi>
          هم دقیقاً همین باشد، یعنی هیچ‌کس وسط نیست و هیچ‌کس جز شما دو نفر نمی‌تواند این پیام‌ها را بخواند.
        </p>
      `
    }
    ${
      signs
        ? html`
            <p class="signs">
              ${signs.emoji.map(
                sign => html`
                  <span>${sign}</span>
                `,
              )}
            </p>
            <p class="sign-hex">${signs.hex}</p>
          `
        : !replaced &&
          html`
            <p class="signs-missing">هنوز آماده نیست.</p>
          `
    }
    <p class="key-note warn">
      ${SET_IC.warn}
      <span>
        ${
          replaced
            ? own
              ? REPLACED
              : ELSEWHERE
            : 'کلیدِ این گفتگو فقط روی همین دستگاه است. اگر اپ را پاک کنی یا از دستگاهِ دیگری وارد شوی، این پیام‌ها دیگر باز نمی‌شوند — و این عمدی است.'
        }
      </span>
    </p>
  `)
}

export function secretTtlSheet(chatId: number): void {
  const now = S.secret!.get(chatId)?.ttl
  if (now === undefined) return
  sheet(
    html`
      <h2>⏳ خودتخریبی</h2>
      <p class="muted">
        این مدت بعد از اینکه مخاطب پیام را خواند، پیام از گوشیِ هر دو نفر و از سرور پاک می‌شود. پیامی که خوانده نشود
        حداکثر یک هفته بیشتر می‌ماند. روی پیام‌های جدید اعمال می‌شود.
      </p>
      <div class="choices times" role="radiogroup" aria-label="خودتخریبی">
        ${SECRET_TTL_LABELS.map(
          ([seconds, label]) => html`
            <button role="radio" aria-checked="${String(seconds === now)}" data-seconds="${seconds}">${label}</button>
          `,
        )}
      </div>
    `,
    panel => {
      for (const button of $$<HTMLButtonElement>('[data-seconds]', panel)) {
        button.onclick = () =>
          void guardTap(button, () => setTimer(chatId, Number(button.dataset.seconds), panel), 'خطا')
      }
    },
  )
}

async function setTimer(chatId: number, ttl: number, panel: HTMLElement): Promise<void> {
  await api(`/secret/${chatId}/ttl`, { method: 'POST', body: { ttl } })
  const chat = S.secret!.get(chatId)
  if (chat) await keepSecretChat({ ...chat, ttl })
  if (panel.isConnected) closeSheet()
  app.secretTtlChanged(chatId, ttl, true)
}
