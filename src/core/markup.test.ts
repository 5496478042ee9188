import { expect, test } from 'vitest'
import { html, type Part } from './markup'

const bold = html`
  <b>b</b>
`

test.each<[Part, Part, string]>([
  ['۱۲', 'تومان', '۱۲ تومان'],
  [12, 'GB', '12 GB'],
  ['۱۲', ' · امروز', '۱۲ · امروز'],
  ['۱۲', false, '۱۲'],
  ['', 'تومان', 'تومان'],
  [bold, 'c', '<b>b</b>c'],
  ['a', bold, 'a<b>b</b>'],
])('layout between %s and %s is a space only where words meet', (one, next, together) => {
  expect(
    String(html`
      ${one} ${next}
    `),
  ).toBe(together)
  expect(
    String(html`
      <p>${one} ${next}</p>
    `),
  ).toBe(`<p>${together}</p>`)
})
