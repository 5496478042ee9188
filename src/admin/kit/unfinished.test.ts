import { afterEach, expect, test } from 'vitest'
import { $, $$ } from '../../core/dom'
import { html } from '../../core/markup'
import {
  admField,
  admLeave,
  admList,
  admListEvents,
  admListVal,
  admMoney,
  admPick,
  admSheet,
  admSwitch,
  admSwOn,
  openSheet,
} from '.'
import { save, settle, type } from './kit.fixture'

afterEach(() => {
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
})

const open = (about = 1, title = 'بنر'): void => {
  admSheet({
    words: `form:${about}`,
    body: html`
      ${admField('words', 'متن', title)} ${admMoney('sum', 0)} ${admSwitch('mine', false)}
      ${admPick(
        'whom',
        [
          ['all', 'همه'],
          ['never', 'بی‌خرید'],
        ],
        'all',
      )}
    `,
    foot: html`
      <button class="button adm-primary">ذخیره</button>
    `,
    onMount: (_, overlay) => {
      $('.adm-primary')!.onclick = () =>
        void import('./save').then(({ admSave }) => admSave($('.adm-primary', overlay), () => true))
    },
  })
}
const words = (): string => $<HTMLInputElement>('#words')!.value
/** The page dies: nobody is asked anything. */
const kill = (): void => openSheet()!.remove()

test('what was being written when the page died comes back into its own form, until it is saved or let go', async () => {
  open()
  type('#words', 'فردا قطعی است')
  type('#sum', '50000')
  kill()
  open(2)
  expect(words()).toBe('بنر')
  // Saving another form takes nothing from this one.
  type('#words', 'چیزِ دیگر')
  await save()
  open(1, 'از مدیرِ دیگر')
  expect(words()).toBe('از مدیرِ دیگر')
  kill()
  open()
  expect([words(), $<HTMLInputElement>('#sum')!.value]).toEqual(['فردا قطعی است', ''])

  void admLeave(openSheet()!, 'close')
  await settle()
  $('.ui-confirm [data-yes]')!.click()
  await settle()
  open()
  expect(words()).toBe('بنر')
})

test('whom the words were for comes back with them, and not without them', () => {
  const whom = (): unknown[] => [admSwOn('mine'), $('#whom')!.dataset.v]
  const choose = (): void => {
    $('#mine')!.click()
    $('#whom [data-k="never"]')!.click()
  }
  open()
  choose()
  kill()
  open()
  expect(whom()).toEqual([false, 'all'])
  type('#words', 'فقط برای خودم')
  choose()
  kill()
  open()
  expect([words(), ...whom()]).toEqual(['فقط برای خودم', true, 'never'])
})

test('so do the rows of a list, those that were added too', () => {
  const openList = (): void => {
    admSheet({ words: 'faq', body: admList('faq', { rows: [{ q: 'یک' }], fields: [{ k: 'q', label: 'سؤال' }] }) })
  }
  const questions = (): unknown[] => admListVal('faq').map(({ q }) => q)
  admListEvents()
  openList()
  $('[data-ls-add]')!.click()
  type('[data-li]:last-child [data-f]', 'دو')
  kill()
  openList()
  expect(questions()).toEqual(['یک', 'دو'])
  $('[data-li]:last-child [data-ls-del]')!.click()
  kill()
  openList()
  expect(questions(), 'and a deleted one stays away').toEqual(['یک'])
})
