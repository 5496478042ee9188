import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { outside } from '../../core/i18n/lang'
import { Phrases } from '../../core/i18n/phrases'
import { withRequest } from './request'

const music = 'سلام، درخواستِ «موسیقی» را دارم'

test.each([
  ['', music],
  ['یک سؤال دارم', 'یک سؤال دارم'],
  [`${music} برای دو نفر`, `${music} برای دو نفر`],
  ['سلام، خدمتی می‌خواهم: \nلینک: a.example', `${music}\nلینک: a.example`],
  ['سلام، درخواستِ «فیلم» را دارم', music],
  ['سلام، خدمتی می‌خواهم: زبان، برای:\nدو بچه', `${music}\nسلام، خدمتی می‌خواهم: زبان، برای:\nدو بچه`],
  [`سلام، درخواستِ «فیلم» را دارم\n${music} برای دو نفر`, `سلام، درخواستِ «فیلم» را دارم\n${music} برای دو نفر`],
])('a draft of "%s" keeps what its writer added', (draft, words) => {
  expect(withRequest(draft, music)).toBe(words)
})

test('the same in English', () => {
  const phrases = new Phrases(readFileSync('src/core/i18n/english.txt', 'utf8'))
  const spy = vi.spyOn(outside, 'words').mockImplementation(text => phrases.trPhrase(text) ?? text)
  const [films, other] = ['سلام، درخواستِ «Films» را دارم', 'سلام، خدمتی می‌خواهم که در فروشگاه نیست: '].map(outside.words)
  expect(films).toBe('Hello, I’d like “Films”')
  expect([withRequest(films!, other!), withRequest(other!, films!)]).toEqual([other, films])
  expect(withRequest(`${films} for two`, other!)).toBe(`${other}\n${films} for two`)
  spy.mockRestore()
})
