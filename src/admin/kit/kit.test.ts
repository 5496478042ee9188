import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $, $$ } from '../../core/dom'
import { fill, html } from '../../core/markup'
import { closeTopLayer } from '../../core/frame/layers'
import {
  ADM,
  admBack,
  admDirtySnapshot,
  admErr,
  admField,
  admLoad,
  admMoney,
  admOpen,
  admSave,
  admSheet,
  admUserLink,
  openSheet,
} from '.'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
  Object.assign(ADM, { stack: [], nav: 0, flow: null })
})

const title = (): string | undefined => $('.adm-sh-t')?.textContent
const answer = async (words: string): Promise<void> => {
  $$('.ui-confirm button')
    .find(button => button.textContent === words)!
    .click()
  await vi.advanceTimersByTimeAsync(0)
}
const type = (id: string, value: string): void => {
  $<HTMLInputElement>(`#${id}`)!.value = value
}
const parent = (): unknown => admSheet({ title: 'پلن‌ها', guard: false, reopen: parent })
const child = (): unknown =>
  admSheet({
    title: 'پلن',
    body: admField('name', 'اسم', 'الف'),
    foot: html`
      <button class="button adm-primary">ذخیره</button>
    `,
    reopen: child,
  })

test('a child leads back to its parent, and asks before typed words are lost', async () => {
  parent()
  expect($('[data-adm-back]')).toBeNull()
  await admOpen(child)
  expect($('[data-adm-back]')).not.toBeNull()

  type('name', 'ب')
  closeTopLayer()
  await answer('بمان')
  expect($<HTMLInputElement>('#name')!.value).toBe('ب')
  await admOpen(parent).then.call(Promise.resolve(), () => answer('بمان'))
  expect(title()).toBe('پلن')

  $('[data-adm-back]')!.click()
  await answer('بیرون برو')
  expect([title(), ADM.stack.length]).toEqual(['پلن‌ها', 0])
})

test('a child that never came adds no step, and one that came too late begins anew', async () => {
  parent()
  await admOpen(() => undefined)
  expect(ADM.stack).toHaveLength(0)
  await admOpen(() => {
    throw admErr('این پلن دیگر نیست')
  })
  expect([ADM.stack.length, $('.toast')!.textContent]).toEqual([0, 'این پلن دیگر نیست'])

  await admOpen(async () => {
    await vi.advanceTimersByTimeAsync(4001)
    child()
  })
  expect([$('[data-adm-back]'), ADM.stack.length]).toEqual([null, 0])
})

test('another room’s sheets keep the way back for as long as they are that child’s own', async () => {
  parent()
  const foreign = (mark: string): void => {
    closeTopLayer.call(null)
    document.body.append(Object.assign(document.createElement('div'), { className: 'sheet-overlay' }))
    fill(
      openSheet()!,
      html`
        <div class="sheet">
          <h2>تیکت</h2>
          <i class="${mark}"></i>
        </div>
      `,
    )
  }
  await admOpen(
    () => {
      openSheet()!.remove()
      foreign('ticket')
    },
    { keep: '.ticket' },
  )
  $('.adm-child-back')!.click()
  expect(title()).toBe('پلن‌ها')
  await admOpen(
    () => {
      openSheet()!.remove()
      foreign('other')
    },
    { keep: '.ticket' },
  )
  expect([openSheet()!._back, ADM.flow]).toEqual([undefined, null])
})

test('what could not be read offers no form; trying again draws it in the same sheet', async () => {
  let reachable = false
  const read = vi.fn(async () => {
    if (!reachable) throw new Error('gone')
    return 'الف'
  })
  await admLoad('تعمیرات', read, name => ({
    body: admField('name', 'اسم', name),
    foot: html`
      <button class="adm-primary">ذخیره</button>
    `,
  }))
  const overlay = openSheet()
  expect([$('#name'), $('.adm-sh-f')!.hidden, $('.adm-sh-b')!.textContent.includes('بارگذاری نشد')]).toEqual([
    null,
    true,
    true,
  ])
  reachable = true
  $('[data-retry]')!.click()
  await vi.advanceTimersByTimeAsync(0)
  expect([openSheet(), $<HTMLInputElement>('#name')!.value, $('.adm-sh-f')!.hidden]).toEqual([overlay, 'الف', false])
})

test('saving runs once a tap, keeps what was typed when it fails, and goes back when it worked', async () => {
  parent()
  await admOpen(child)
  const button = $<HTMLButtonElement>('.adm-primary')!
  type('name', 'ب')
  const save = vi.fn(async () => {
    throw admErr('اسم تکراری است')
  })
  await Promise.all([admSave(button, save), admSave(button, save)])
  expect(save).toHaveBeenCalledTimes(1)
  expect([$('.adm-err')!.textContent, $<HTMLInputElement>('#name')!.value, button.disabled]).toEqual([
    'ذخیره نشد: اسم تکراری است',
    'ب',
    false,
  ])
  expect(await admSave(button, () => false)).toBe(false)
  expect(title()).toBe('پلن')
  await admSave(button, () => 5, { ok: id => `${id}` })
  expect([title(), $('.toast')!.textContent]).toEqual(['پلن‌ها', '5'])
})

test('whoever leaves while it saves is followed by nothing; a question about what is saved by now goes', async () => {
  const slow = (): Promise<number> =>
    new Promise(resolve => {
      setTimeout(resolve, 100, 1)
    })
  const next = vi.fn()
  child()
  const saving = admSave($<HTMLButtonElement>('.adm-primary'), slow, { then: next })
  admSheet({ title: 'دیگری' })
  await vi.advanceTimersByTimeAsync(100)
  await saving
  expect([next.mock.calls.length, title()]).toEqual([0, 'دیگری'])

  child()
  type('name', 'ب')
  void admSave($<HTMLButtonElement>('.adm-primary'), slow)
  closeTopLayer()
  expect($('.ui-confirm')).not.toBeNull()
  await vi.advanceTimersByTimeAsync(100)
  expect([$('.ui-confirm'), openSheet()]).toEqual([null, null])

  child()
  const saved = admSave($<HTMLButtonElement>('.adm-primary'), slow)
  type('name', 'پ')
  await vi.advanceTimersByTimeAsync(100)
  await answer('بمان')
  await saved
  expect($<HTMLInputElement>('#name')!.value).toBe('پ')
})

test('a form knows what counts as changed', () => {
  fill(
    document.body.appendChild(document.createElement('section')),
    html`
      ${admMoney('price', 5000, { unlimitedLabel: 'نامحدود' })}
      <div data-noguard><input id="find" /></div>
      <input type="file" />
    `,
  )
  const before = admDirtySnapshot($('section'))
  type('find', 'x')
  expect(admDirtySnapshot($('section'))).toBe(before)
  $('#price_unl')!.dataset.v = '1'
  expect(admDirtySnapshot($('section'))).not.toBe(before)
  $('section')!.remove()
  admBack()
})

test('without a network nobody is called missing', async () => {
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch')
  })
  admSheet({ body: admUserLink({ username: 'sara' }) })
  $('[data-adm-user]')!.click()
  await vi.advanceTimersByTimeAsync(0)
  expect($('.toast')!.textContent).toBe('اتصال به سرور برقرار نشد')
})
