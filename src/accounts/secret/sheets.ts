// The two sheets of a secret chat: is nobody in between, and when do messages destroy themselves.
export { acceptSecretChat, restartSecretChat, startSecretChat } from './invitations'
import { noteCompared } from './compared'
import { pairWith, SECRET } from './keys'
import { keepSecretChat, SECRET_TTL_LABELS } from './list'
import { newLook, takeLook } from './person'
import { publicHalf } from '../keys/identity-key'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { guardTap } from '../../core/ui/guard'
import { SET_IC } from '../../core/ui/icons'
import { namesakeNote } from '../../core/ui/namesakes'
import { closeSheet, sheet } from '../../core/ui/sheet'
import '../../core/ui/sheet-parts.css'
import './secret.css'

const ELSEWHERE = 'کلیدِ این گفتگو روی دستگاهِ دیگری است؛ پیام‌ها فقط همان‌جا باز می‌شوند.'

export async function secretVerifySheet(chatId: number): Promise<void> {
  const chat = S.secret!.get(chatId)
  if (!chat) return
  // Of the keys in use: the server's word would show both the same signs with somebody in between.
  const { jwk, peer } = (await pairWith(chatId)) ?? {}
  const own = jwk && (await publicHalf(jwk))
  const signs = await SECRET.fingerprint(own, peer)
  const look = newLook(chatId)
  sheet(
    html`
      <h2>🔒 تأییدِ رمزنگاری</h2>
      ${
        !chat.elsewhere &&
        html`
          <p class="muted">
            این تصویرها و رقم‌ها از کلیدِ این گفتگو ساخته شده‌اند. همه را با
            <bdi>${chat.peer?.display_name || 'مخاطب'}</bdi>
            مقایسه کن، رقم‌ها را هم: فقط اگر همه یکی باشند، هیچ‌کس وسط نیست و هیچ‌کس جز شما دو نفر نمی‌تواند این پیام‌ها را
            بخواند. تصویرها را به‌تنهایی می‌شود جعل کرد.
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
          : !chat.elsewhere &&
            html`
              <p class="signs-missing">هنوز آماده نیست.</p>
            `
      }
      <p class="key-note warn">
        ${SET_IC.warn}
        <span>
          ${
            chat.elsewhere
              ? ELSEWHERE
              : 'کلیدِ این گفتگو فقط روی همین دستگاه است. اگر اپ را پاک کنی یا از دستگاهِ دیگری وارد شوی، این پیام‌ها دیگر باز نمی‌شوند — و این عمدی است.'
          }
        </span>
      </p>
      ${
        signs &&
        look &&
        html`
          <div class="new-look">
            ${avatarHtml(look)}
            <p>
              <span>
                سرور حالا این شخص را
                <bdi>${look.title}</bdi>
                نشان می‌دهد. اگر خودش نام یا عکسش را عوض کرده، اینجا هم عوض کن.
              </span>
              ${namesakeNote(look.peer_id, look.title)}
            </p>
          </div>
          <button class="button soft wide" id="scLook">عوض کردنِ نام و عکس</button>
        `
      }
    `,
    panel => {
      const button = $<HTMLButtonElement>('#scLook', panel)
      if (button)
        button.onclick = () =>
          void guardTap(button, async () => {
            await takeLook(chatId, look!)
            if (panel.isConnected) closeSheet()
          })
    },
  )
  if (!signs) return
  await noteCompared(own!)
  const now = S.secret!.get(chatId)
  if (now) now.uncompared = false
  app.syncRelogStrip()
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
