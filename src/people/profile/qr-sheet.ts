import { $ } from '../../core/dom'
import { html } from '../../core/markup'
import { PUBLIC_ORIGIN } from '../../core/net/origins'
import { copyToast } from '../../core/ui/copy-toast'
import { I } from '../../core/ui/icons'
import { renderQR } from '../../core/ui/qr'
import { sheet } from '../../core/ui/sheet'

const SIZE = 260

/** The public link of a person, or of a group or channel, for another phone's camera. */
export function showProfileQR(username: string, name: string, ofChat: boolean): void {
  const link = `${PUBLIC_ORIGIN()}/#${ofChat ? '@' : 'u='}${username}`
  const canShare = typeof navigator.share === 'function'
  sheet(
    html`
      <h2>کد QR</h2>
      <div class="pf-qr"></div>
      <p class="pf-qr-words">
        <b class="ltr">@${username}</b>
        <bdi>${name}</bdi>
      </p>
      <div class="buttons sheet-buttons">
        <button class="button main" data-copy>${I.copy}کپی لینک</button>
        ${
          canShare &&
          html`
            <button class="button" data-share>${I.share}اشتراک</button>
          `
        }
      </div>
    `,
    panel => {
      renderQR($('.pf-qr', panel), link, SIZE, { level: 'M', otherwise: link })
      $('[data-copy]', panel)!.onclick = () => void copyToast(link, 'لینک کپی شد')
      if (canShare)
        $('[data-share]', panel)!.onclick = () => {
          navigator.share({ url: link, title: `@${username}` }).catch(() => {
            /* cancelled */
          })
        }
    },
  )
}
