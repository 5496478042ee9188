// After a connection that failed: what the engine says of itself, so that one look or one pasted text tells support why.
import { APP_VERSION } from '../core/build'
import { $ } from '../core/dom'
import { faNum } from '../core/format'
import { outside } from '../core/i18n/lang'
import { html, type Markup } from '../core/markup'
import { copyText } from '../core/ui/clipboard'
import { sheet } from '../core/ui/sheet'
import { toast } from '../core/ui/toast'
import { diag } from './engine'

export function vpnErrorSheet(message = ''): void {
  const found = diag(true) ?? {}
  const row = (label: string, value: Markup): Markup => html`
    <div class="row">
      <span class="row-body">${label}</span>
      <span class="row-end">${value}</span>
    </div>
  `
  const check = (label: string, good: unknown, words = ''): Markup =>
    row(
      label,
      html`
        ${good ? '✅' : '❌'}
        ${
          words &&
          html`
            ${' '}
            <bdi translate="yes">${words}</bdi>
          `
        }
      `,
    )
  sheet(
    html`
      <h2>اتصال برقرار نشد</h2>
      ${
        message &&
        html`
          <p class="muted" dir="auto" translate="yes">${message}</p>
        `
      }
      <div class="rows" style="--line-from: var(--s4); margin-block-start: var(--s3)">
        ${check('هستهٔ Xray', found.core, found.xray)} ${check('لایهٔ شبکه', found.tun)}
        ${check('دادهٔ مسیریابی', found.geo)}
        ${check('اجازهٔ VPN', found.consent, found.consent ? 'داده شده' : 'هنوز داده نشده')}
        ${row(
          'دستگاه',
          html`
            <bdi>${found.abi || '?'}</bdi>
            · اندروید API ${faNum(found.sdk ?? 0)}
          `,
        )}
      </div>
      <div class="buttons sheet-buttons"><button class="button main" data-copy>کپی برای پشتیبانی</button></div>
    `,
    panel => {
      $('[data-copy]', panel)!.onclick = async () => {
        const copied = await copyText(JSON.stringify({ msg: outside.words(message), ...found, app: APP_VERSION }))
        toast(copied ? 'کپی شد — برای پشتیبانی بفرست' : 'کپی نشد', { good: copied })
      }
    },
  )
}
