import { app } from '../app'
import { $ } from '../dom'
import { element, html } from '../markup'
import { SET_IC } from './icons'
import './maintenance.css'

/** Covers everything until the server is back; only a reload leads on, or an admin's login, which ends in one. */
export function showMaintenance(message?: string): void {
  if ($('#maintScreen')) return
  const screen = element(html`
    <div
      id="maintScreen"
      role="alertdialog"
      aria-modal="true"
      aria-labelledby="maintTitle"
      aria-describedby="maintMessage">
      <div class="empty">
        <span class="empty-art">${SET_IC.wrench}</span>
        <h3 id="maintTitle">در حال به‌روزرسانی</h3>
        <p id="maintMessage">${message || 'سرویس موقتاً در دسترس نیست. لطفاً بعداً مراجعه کنید.'}</p>
        <button type="button" class="button main">تلاش دوباره</button>
        <button type="button" class="button bare small" data-admin>ورود مدیر</button>
      </div>
    </div>
  `)
  const retry = $('button', screen)!
  retry.addEventListener('click', () => location.reload())
  $('[data-admin]', screen)!.onclick = () => app.authSheet('account', undefined, 'login', { admin: true })
  document.body.append(screen)
  retry.focus()
}
