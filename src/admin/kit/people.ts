// People in the console: their names lead to their files.
import { tellFailure } from '../../core/failures'
import { html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { toast } from '../../core/ui/toast'
import { admOpen } from './stack'
import { openTool } from './tools'

export interface AnyUser {
  id?: number
  user_id?: number
  username?: string | null
  display_name?: string | null
  name?: string | null
}

export function admName(user: AnyUser): string {
  return user.display_name || user.name || (user.username ? `@${user.username}` : 'کاربر')
}

/** Of money that goes into the wallet of a closed account. */
export const REACHES_NOBODY = 'این حساب حذف شده و پول به دستِ کسی نمی‌رسد.'

export function admUserLink(user: AnyUser): Markup {
  const named = user.username && (user.display_name || user.name)
  return html`
    <button
      type="button"
      class="adm-ulink"
      data-adm-user="${Number(user.id ?? user.user_id) || ''}"
      data-adm-uname="${user.username}">
      <b><bdi>${admName(user)}</bdi></b>
      ${
        named &&
        html`
          <span class="ltr">@${user.username}</span>
        `
      }
    </button>
  `
}

/** Opens somebody's file above the sheet that names them; who is known by username only is looked up first. */
export async function admOpenUser(id: number, username = ''): Promise<void> {
  if (!id && username) {
    let found: { users?: AnyUser[] }
    try {
      found = await api(`/admin/users?q=${encodeURIComponent(username)}`)
    } catch (failure) {
      return tellFailure(failure, 'باز نشد')
    }
    id = found.users?.find(user => user.username === username)?.id ?? 0
  }
  if (!id) return toast('این کاربر پیدا نشد')
  await admOpen(() => openTool('adminUserSheet', { id }))
}
