import { expect, test } from 'vitest'
import { withRequest } from './request'

const music = 'سلام، درخواستِ «موسیقی» را دارم'

test.each([
  ['', music],
  ['یک سؤال دارم', 'یک سؤال دارم'],
  [`${music} برای دو نفر`, `${music} برای دو نفر`],
  ['سلام، خدمتی می‌خواهم: \nلینک: a.example', `${music}\nلینک: a.example`],
])('a draft of "%s" keeps what its writer added', (draft, words) => {
  expect(withRequest(draft, music)).toBe(words)
})
