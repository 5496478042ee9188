import { afterEach, expect, test } from 'vitest'
import { $, $$ } from '../../core/dom'
import { html } from '../../core/markup'
import { ApiError } from '../../core/net/api'
import { admB, admField, admFold, admLoad, admRenew, admSave, admSeg, admSwitch, openSheet, tellAdmin } from '.'
import { settle, type } from './kit.fixture'

let on = true
let reachable = true
afterEach(() => {
  on = reachable = true
  for (const layer of $$('.sheet-overlay, .toast')) layer.remove()
})
const read = async (): Promise<boolean> => {
  if (!reachable) throw new Error('gone')
  return on
}
/** A list with a switch that works at once, and a form in a fold. */
const open = (guard = false, more = html``): Promise<unknown> =>
  admLoad('تونل', read, now => ({
    guard,
    body: html`
      ${admSwitch('state', now)}
      ${admFold(
        'افزودن',
        html`
          ${admField('link', 'لینک')}
          <button type="button" data-add>افزودن</button>
          <p class="adm-err" hidden></p>
        `,
        { errScope: true },
      )}
      ${more}
    `,
  }))
const lost = new ApiError('دیر', { timeout: true })
const fold = (): HTMLDetailsElement => $<HTMLDetailsElement>('details')!
const link = (): string => $<HTMLInputElement>('#link')!.value

test('after a lost answer the sheet shows what holds, and keeps what is typed and unfolded', async () => {
  await open()
  fold().open = true
  type('#link', 'vless://')
  $('#link')!.focus()
  on = false
  tellAdmin(lost)
  await settle()
  expect([admB('state'), link(), fold().open, document.activeElement!.id]).toEqual(['0', 'vless://', true, 'link'])

  on = true
  await admSave(
    $<HTMLButtonElement>('[data-add]'),
    async () => {
      throw lost
    },
    { back: false },
  )
  expect([admB('state'), link(), $('.adm-err')!.textContent]).toEqual([
    '1',
    'vless://',
    expect.stringContaining('وضعیت را بررسی کن'),
  ])
  await admSave($<HTMLButtonElement>('[data-add]'), () => true, { then: admRenew })
  expect([link(), fold().open]).toEqual(['', true])
})

test('in a list of forms, saving one keeps what is typed and chosen in the others; the list’s own switches show what holds', async () => {
  await open(
    false,
    html`
      <section data-err-scope><button type="button" data-other></button></section>
      <section data-err-scope>
        ${admSeg(
          'kind',
          [
            ['sticker', ''],
            ['gif', ''],
          ],
          'sticker',
        )}
      </section>
    `,
  )
  type('#link', 'vless://')
  $('#kind [data-k="gif"]')!.click()
  $('#state')!.click()
  await admSave($<HTMLButtonElement>('[data-other]'), () => true, { then: admRenew })
  expect([link(), $('#kind')!.dataset.v, admB('state')]).toEqual(['vless://', 'gif', '1'])
})

test('what can’t be read anew says that it may have passed, until it can', async () => {
  await open()
  reachable = on = false
  await admRenew()
  expect([admB('state'), $('.adm-old')!.textContent]).toEqual(['1', expect.stringContaining('شاید عوض شده باشد')])
  reachable = true
  $('.adm-old [data-retry]')!.click()
  await settle()
  expect([admB('state'), $('.adm-old')]).toEqual(['0', null])
})

test('a form’s own switches count as typed; rows that were added, and what is shown only once, keep it as it is', async () => {
  await open(true)
  $('#state')!.click()
  await admRenew()
  expect(admB('state')).toBe('0')

  for (const more of [
    html`
      <p data-once>کد</p>
    `,
    html`
      <input />
    `,
  ]) {
    await open(true, more)
    const before = openSheet()
    if ($('input:not([id])')) type('input:not([id])', 'ردیف')
    await admRenew()
    expect(openSheet()).toBe(before)
  }
})
