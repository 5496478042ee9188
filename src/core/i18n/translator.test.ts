import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { nodes, html } from '../markup'
import { outside } from './lang'
import { applyLanguage } from './translator'

test("the app's words turn English, now and later; what people wrote and what they are called stays", async () => {
  vi.stubGlobal('fetch', async () => new Response(readFileSync('src/core/i18n/english.txt')))
  document.body.replaceChildren(
    nodes(html`
      <p>${' '}ذخیره${' '}</p>
      <input placeholder="جستجوی گفتگوها…" dir="auto" />
    `),
  )
  await applyLanguage()
  expect([document.documentElement.lang, document.documentElement.dir]).toEqual(['en', 'ltr'])
  expect(document.querySelector('p')!.textContent).toBe(' Save ')
  expect(document.querySelector('input')!.placeholder).toBe('Search chats…')

  const later = document.createElement('section')
  later.append(
    nodes(html`
      <div class="text" translate="no">باز</div>
      <bdi>مدیر</bdi>
      <bdi>پیام‌های ذخیره‌شده</bdi>
      <textarea>فروشگاه</textarea>
      <i class="avatar">و</i>
      <b dir="auto" translate="yes">📷 عکس</b>
      <button aria-label="بستن"></button>
    `),
  )
  document.body.append(later)
  await vi.waitFor(() => expect(later.querySelector('b')!.textContent).toBe('📷 Photo'))
  expect([...later.children].map(({ textContent }) => textContent)).toEqual([
    'باز',
    'مدیر',
    'Saved messages',
    'فروشگاه',
    'و',
    '📷 Photo',
    '',
  ])

  const icon = document.createElement('p')
  icon.append(
    nodes(html`
      <svg></svg>
      از آیکونِ
      <bdi>Vesk</bdi>
      وارد شو
    `),
  )
  const name = icon.querySelector('bdi')
  document.body.append(icon)
  await vi.waitFor(() => expect(icon.textContent).toBe(' Log in from the Vesk icon'))
  expect([icon.querySelector('bdi'), icon.firstElementChild!.tagName.toLowerCase()]).toEqual([name, 'svg'])

  const steps = document.createElement('ul')
  steps.append(
    nodes(html`
      <li>
        <b>منوی مرورگر (⋮)</b>
        را باز کن.
      </li>
      <li>
        <b>پشتیبانی:</b>
        سلام «سارا»
      </li>
      <li>
        <b>حافظه:</b>
        دست‌کم ۳۰۰ مگابایت جای خالی لازم است.
      </li>
    `),
  )
  document.body.append(steps)
  await vi.waitFor(() => expect(steps.textContent).not.toContain('پشتیبانی'))
  expect([...steps.children].map(row => [row.textContent, row.querySelector('b')!.textContent])).toEqual([
    ['Open the browser menu (⋮).', 'browser menu (⋮)'],
    ['Support: سلام «سارا»', 'Support:'],
    ['Storage: You need at least 300 MB of free space.', 'Storage:'],
  ])

  const button = later.querySelector('button')!
  expect(button.ariaLabel ?? button.getAttribute('aria-label')).toBe('Close')
  button.setAttribute('aria-label', 'بازگشت')
  await vi.waitFor(() => expect(button.getAttribute('aria-label')).toBe('Back'))
  expect(outside.words('📞 تماس صوتی ورودی')).toBe('📞 Incoming voice call')
})
