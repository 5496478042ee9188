// A service's configurations one by one, to copy or to scan.
import { faNum } from '../../core/format'
import { html } from '../../core/markup'
import { fromBase64Url, fromUtf8 } from '../../core/pure/bytes'
import { I } from '../../core/ui/icons'
import { sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { wordsLine } from '../../core/ui/words-line'
import { copyToast } from '../../core/ui/copy-toast'
import { toggleQR } from '../qr-toggle'
import type { ServiceLinks } from '../records'
import { outside } from '../../core/i18n/lang'

interface Row {
  name: string
  address: string
  protocol: string
  subscription?: true
}

function nameOf(link: string, place: number): string {
  const [, raw = ''] = link.split('#')
  let name = raw
  // Those of the oldest kind carry it inside.
  const inside = /^vmess:\/\/([\w+/=-]+)$/i.exec(link)?.[1]
  try {
    name = inside
      ? ((JSON.parse(fromUtf8(fromBase64Url(inside))) as { ps?: string }).ps ?? '')
      : decodeURIComponent(raw)
  } catch {
    /* the text as it is */
  }
  return name || outside.words(`کانفیگ ${faNum(place + 1)}`)
}

export function configRows({ sub_url, links }: Pick<ServiceLinks, 'sub_url' | 'links'>): Row[] {
  const rows: Row[] = links.map((address, place) => ({
    name: nameOf(address, place),
    address,
    protocol: /^([a-z0-9]+):\/\//i.exec(address)?.[1]?.toUpperCase() ?? '',
  }))
  return sub_url
    ? [{ name: outside.words('لینک اشتراک (همه با هم)'), address: sub_url, protocol: '', subscription: true }, ...rows]
    : rows
}

export function configListSheet(from: Pick<ServiceLinks, 'sub_url' | 'links'>, title = 'کانفیگ‌های تکی'): void {
  const rows = configRows(from)
  if (!rows.length) return toast('کانفیگی برای نمایش نیست')
  const singles = rows.filter(row => !row.subscription)
  sheet(
    html`
      <h2>${title}</h2>
      <p class="sheet-lead">هر کدام را جدا کپی کن یا QRاش را با گوشیِ دیگر اسکن کن.</p>
      <div class="sheet-rows configs">
        ${rows.map(
          ({ name, protocol, subscription }, place) => html`
            <div class="row${subscription && ' is-main'}" data-place="${place}">
              <span class="row-body">
                <span class="row-title one-line" dir="auto">${wordsLine(name)}</span>
                ${
                  protocol &&
                  html`
                    <span class="tag ltr">${protocol}</span>
                  `
                }
              </span>
              <button class="icon-button" data-copy aria-label="کپی">${I.copy}</button>
              <button class="icon-button" data-qr aria-label="QR" aria-pressed="false">${I.qr}</button>
            </div>
            <div class="qr-box" hidden></div>
          `,
        )}
      </div>
      ${
        rows.length > 2 &&
        html`
          <button class="button soft wide" data-all>${I.copy}کپیِ همهٔ کانفیگ‌ها</button>
        `
      }
    `,
    panel => {
      panel.onclick = ({ target }) => {
        const button = (target as Element).closest<HTMLElement>('[data-copy], [data-qr], [data-all]')
        if (!button) return
        if (button.dataset.all !== undefined)
          return void copyToast(singles.map(row => row.address).join('\n'), `${faNum(singles.length)} کانفیگ کپی شد ✅`)
        const line = button.closest<HTMLElement>('.row')!
        const { address } = rows[Number(line.dataset.place)]!
        if (button.dataset.copy !== undefined) void copyToast(address)
        else toggleQR(button, line.nextElementSibling as HTMLElement, address)
      }
    },
  )
}
