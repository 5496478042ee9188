// Who may see what of oneself.
import { IS_EN } from '../core/build'
import type { AppConfig } from '../core/config'
import { $, $$ } from '../core/dom'
import { attributes, html } from '../core/markup'
import { api } from '../core/net/api'
import { changeMe } from '../core/net/copies'
import type { User } from '../core/state'
import { staying } from '../core/staying'
import { busyButton } from '../core/ui/busy'
import { closeSheet, sheet } from '../core/ui/sheet'
import { toast } from '../core/ui/toast'
import { orToast } from './told'
import '../core/ui/sheet-parts.css'

// Elsewhere the same word means all things, not all people.
const AUDIENCES = { everybody: IS_EN ? 'Everyone' : 'همه', contacts: 'فقط مخاطبین من', nobody: 'هیچ‌کس' }
type Audience = keyof typeof AUDIENCES

/** In the order of the screen, each with what holds for whoever never chose. */
const FIELDS = {
  phone_visibility: ['شماره موبایل', 'contacts'],
  last_seen_visibility: ['آخرین بازدید و وضعیت آنلاین', 'everybody'],
  profile_photo_visibility: ['عکس پروفایل', 'everybody'],
  bio_visibility: ['بیو', 'everybody'],
  forward_visibility: ['نمایش نام من هنگام فوروارد پیام‌هایم', 'everybody'],
} satisfies Record<string, [string, Audience]>

/** A person's own record has them too. */
type Choices = Partial<Record<keyof typeof FIELDS, Audience>>

/** From the server: what this device remembers may have been chosen anew on another one. */
const choicesNow = async (): Promise<(User & Choices) | null | undefined> =>
  (await orToast(api<AppConfig>('/config')))?.me

export async function privacySheet(): Promise<void> {
  const stays = staying('privacy')
  const chosen = await choicesNow()
  if (!chosen || !stays()) return
  sheet(
    html`
      <h2>حریم خصوصی</h2>
      <form>
        ${Object.entries(FIELDS).map(
          ([field, [label, usual]]) => html`
            <label class="field">
              <span class="field-label">چه کسی «${label}» را ببیند؟</span>
              <span class="field-box">
                <select name="${field}">
                  ${Object.entries(AUDIENCES).map(
                    ([key, words]) => html`
                      <option
                        value="${key}"
                        ${key === (chosen[field as keyof Choices] ?? usual) && attributes` selected`}>
                        ${words}
                      </option>
                    `,
                  )}
                </select>
              </span>
            </label>
          `,
        )}
        <p class="field-hint">
          «فقط مخاطبین من» یعنی کسانی که شما در دفترچه مخاطبینتان اضافه کرده‌اید. کاربران مسدودشده هیچ‌کدام را نمی‌بینند.
        </p>
        <div class="stay"><button class="button main wide">ذخیره</button></div>
      </form>
    `,
    panel => {
      const form = $('form', panel)!
      const touched = new Set<string>()
      form.onchange = ({ target }) => void touched.add((target as HTMLSelectElement).name)
      form.onsubmit = event => {
        event.preventDefault()
        void busyButton($<HTMLButtonElement>('.button', panel)!, 'ذخیره', async () => {
          // Also while the sheet stands open here.
          const now = await choicesNow()
          if (!now) return
          const body = Object.fromEntries(
            $$<HTMLSelectElement>('select', form).map(({ name, value }) => [
              name,
              (!touched.has(name) && now[name as keyof Choices]) || value,
            ]),
          )
          const answer = await orToast(api<{ user: Partial<User> & Choices }>('/me/privacy', { method: 'PATCH', body }))
          if (!answer) return
          await changeMe(answer.user)
          if (panel.isConnected) closeSheet()
          toast('ذخیره شد 🔒')
        })
      }
    },
  )
}
