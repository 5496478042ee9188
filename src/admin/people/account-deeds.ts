// What staff do to an account without a form, each with its question or its way back.
import { api } from '../../core/net/api'
import { faNum } from '../../core/format'
import { uiConfirm } from '../../core/ui/questions'
import { busyButton } from '../../core/ui/busy'
import { toast } from '../../core/ui/toast'
import { admBack, admClose, admDanger, admName, admUndoToast, insist, tellAdmin } from '../kit'
import { admPatchUser, forgetUser, refreshFile } from './known-people'
import type { Person } from './records'

/** At once: it can be taken back. True when the server has done it. */
export async function admUserBan(user: Person, ban: boolean, button: HTMLButtonElement): Promise<boolean> {
  const set = async (banned: boolean): Promise<void> => {
    const status = banned ? 'banned' : 'active'
    await insist(() => api(`/admin/users/${user.id}/status`, { method: 'POST', body: { status } }))
    admPatchUser(user.id, { status })
  }
  let done = false
  await busyButton(button, '', async () => {
    try {
      await set(ban)
    } catch (failure) {
      return tellAdmin(failure, ban ? 'مسدود نشد' : 'رفع مسدودی نشد')
    }
    done = true
    admUndoToast(`${admName(user)} ${ban ? 'مسدود شد' : 'از مسدودی درآمد'}`, async () => {
      await set(!ban)
      refreshFile(user.id)
    })
  })
  return done
}

/** Runs a deed of the menu, and tells how it went. */
async function run(
  button: HTMLButtonElement,
  work: () => Promise<string>,
  after: () => void,
  failed?: string,
): Promise<void> {
  await busyButton(button, '', async () => {
    let done: string
    try {
      done = await work()
    } catch (failure) {
      return tellAdmin(failure, failed)
    }
    toast(done)
    // Meanwhile another tool may have been opened.
    if (button.isConnected) after()
  })
}

export async function changeRole(user: Person, button: HTMLButtonElement): Promise<void> {
  const name = admName(user)
  const role = user.role === 'reseller' ? 'user' : 'reseller'
  const sure =
    role === 'reseller'
      ? await uiConfirm(`${name} نماینده شود؟ از این به بعد قیمت نمایندگی می‌بیند.`, {
          ok: 'نماینده شود',
          danger: false,
        })
      : await admDanger({
          title: `نمایندگیِ ${name} برداشته شود؟`,
          body: 'از این به بعد قیمتِ عادی می‌بیند و تخفیف و والدِ نمایندگی‌اش پاک می‌شود.',
          ok: 'بردار',
        })
  if (sure)
    await run(
      button,
      async () => {
        await api(`/admin/users/${user.id}/role`, { method: 'POST', body: { role } })
        admPatchUser(user.id, { role })
        return role === 'reseller' ? `${name} نماینده شد ✅` : `نمایندگیِ ${name} برداشته شد`
      },
      admBack,
    )
}

export async function signOutEverywhere(user: Person, button: HTMLButtonElement): Promise<void> {
  if (
    !(await admDanger({
      title: `${admName(user)} از همهٔ دستگاه‌ها خارج شود؟`,
      body: 'باید دوباره وارد شود.',
      ok: 'خارج کن',
    }))
  )
    return
  await run(
    button,
    async () => {
      const { sessions_revoked = 0 } = await api<{ sessions_revoked?: number }>(`/admin/users/${user.id}/logout-all`, {
        method: 'POST',
      })
      return `خارج شد ✅ (${faNum(sessions_revoked)} نشست)`
    },
    admBack,
  )
}

export async function deleteAccount(user: Person, button: HTMLButtonElement): Promise<void> {
  const name = user.display_name || user.username
  const sure = await uiConfirm(
    `کاربر ${name} حذف شود؟\n\nحساب بسته و بی‌نام می‌شود و از فهرست بیرون می‌رود، ولی سابقهٔ مالی‌اش برای گزارش‌ها می‌ماند.\nبرای پاک‌کردنِ کاملِ دیتابیس، بعداً از تبِ «حذف‌شده» اقدام کن.`,
    { ok: 'حذف حساب', danger: true },
  )
  if (sure)
    await run(
      button,
      async () => {
        await api(`/admin/users/${user.id}`, { method: 'DELETE' })
        forgetUser(user.id)
        return `حسابِ ${admName(user)} حذف شد`
      },
      admClose,
      'حذف نشد',
    )
}
