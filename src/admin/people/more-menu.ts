// The rarer things that staff do with an account.
import { $$ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { S } from '../../core/state'
import { SET_IC } from '../../core/ui/icons'
import { admBack, admLoad, admName, admOpen } from '../kit'
import { admUserBan, changeRole, deleteAccount, signOutEverywhere } from './account-deeds'
import { readPerson } from './known-people'
import { admResetPassSheet, isColleague } from './password-sheet'
import type { Person } from './records'
import { resellerConfigSheet } from './reseller-sheet'

interface Row {
  title: string
  line: string
  sign: Markup
  danger?: boolean
  act: (button: HTMLButtonElement) => unknown
}

function rowsFor(user: Person): (Row | false)[] {
  const own = user.id === S.me?.id
  const sells = user.role === 'reseller'
  const banned = user.status === 'banned'
  return [
    user.role !== 'admin' && {
      ...(sells
        ? { title: 'برداشتن نمایندگی', line: 'از این به بعد قیمتِ عادی می‌بیند' }
        : { title: 'نماینده کردن', line: 'قیمتِ نمایندگی و پنلِ نمایندگی می‌گیرد' }),
      sign: SET_IC.reseller,
      act: button => changeRole(user, button),
    },
    sells && {
      title: 'تنظیم نماینده',
      line: 'تخفیفِ اختصاصی و نمایندهٔ والد',
      sign: SET_IC.gear,
      act: () => admOpen(() => resellerConfigSheet(user)),
    },
    !own && {
      title: 'خروج از همهٔ دستگاه‌ها',
      line: 'همهٔ نشست‌هایش بسته می‌شود؛ باید دوباره وارد شود',
      sign: SET_IC.logout,
      act: button => signOutEverywhere(user, button),
    },
    {
      title: 'رمز تازه',
      line: `برای وقتی رمزش را فراموش کرده${isColleague(user) ? ' یا برنامهٔ تأییدش را از دست داده' : ''}`,
      sign: SET_IC.key,
      act: () => admOpen(() => admResetPassSheet(user)),
    },
    !own && {
      ...(banned
        ? { title: 'رفع مسدودی', line: 'دوباره می‌تواند وارد شود' }
        : { title: 'مسدود کردن', line: 'فوراً بیرون می‌رود و دیگر وارد نمی‌شود — برمی‌گردد', danger: true }),
      sign: SET_IC.ban,
      act: async button => {
        if ((await admUserBan(user, !banned, button)) && button.isConnected) admBack()
      },
    },
    !own && {
      title: 'حذف حساب',
      line: 'حساب بسته و بی‌نام می‌شود؛ سابقهٔ مالی می‌ماند',
      sign: SET_IC.trash,
      danger: true,
      act: button => deleteAccount(user, button),
    },
  ]
}

const button = ({ title, line, sign, danger }: Row): Markup => html`
  <button type="button" class="row ${danger && 'danger'}">
    ${sign}
    <span class="row-body">
      <span class="row-title">${title}</span>
      <span class="row-line">${line}</span>
    </span>
    ${SET_IC.chev}
  </button>
`

export function adminUserMenu(user: Person): unknown {
  return admLoad(
    `بیشتر — ${admName(user)}`,
    async () => (await readPerson(user.id)).user,
    now => {
      const rows = rowsFor(now).filter(row => !!row)
      const grave = rows.filter(({ danger }) => danger)
      const plain = rows.filter(({ danger }) => !danger)
      return {
        guard: false,
        body: html`
          <div class="rows adm-more">${plain.map(button)}</div>
          ${
            grave.length > 0 &&
            html`
              <div class="rows adm-more">${grave.map(button)}</div>
            `
          }
        `,
        onMount: panel =>
          $$<HTMLButtonElement>('.adm-more > .row', panel).forEach((element, at) => {
            element.onclick = () => void [...plain, ...grave][at]!.act(element)
          }),
      }
    },
    { read: { data: user } },
  )
}
