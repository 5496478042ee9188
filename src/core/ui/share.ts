import { $ } from '../dom'
import { outside } from '../i18n/lang'
import { html } from '../markup'
import { copyText } from './clipboard'
import { I } from './icons'
import { closeSheet, sheet } from './sheet'
import { toast } from './toast'

/** A sheet to copy one link or hand it to another app. */
export function shareLink(url: string, title = ''): void {
  const canShare = typeof navigator.share === 'function'
  sheet(
    html`
      <h2>${title || 'اشتراک لینک'}</h2>
      <div class="field-box ltr"><input readonly value="${url}" aria-label="${title || 'لینک'}" /></div>
      <div class="buttons sheet-buttons">
        <button class="button main" data-copy>${I.copy}کپی</button>
        ${
          canShare &&
          html`
            <button class="button" data-share>${I.share}اشتراک‌گذاری</button>
          `
        }
      </div>
    `,
    panel => {
      const closeThis = (): void => {
        if (panel.isConnected) closeSheet()
      }
      const field = $<HTMLInputElement>('input', panel)!
      field.onclick = () => field.select()
      $('[data-copy]', panel)!.onclick = async () => {
        const copied = await copyText(url)
        toast(copied ? 'کپی شد 📋' : 'کپی نشد — لینک را از کادر بالا انتخاب و کپی کنید', { good: copied })
        if (copied) closeThis()
      }
      if (canShare)
        $('[data-share]', panel)!.onclick = () => {
          navigator.share({ url, title: outside.words(title) }).then(closeThis, () => {
            /* cancelled: the sheet stays */
          })
        }
    },
  )
}
