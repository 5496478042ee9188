import { expect, test } from 'vitest'
import { passwordStrength } from './password-strength'

test.each([
  ['', 0, ''],
  ['aB1!', 3, 'کوتاه'],
  ['abcdefgh', 1, 'ضعیف'],
  ['12345678', 1, 'ضعیف'],
  ['۱۲۳۴۵۶۷۸۹۰۱۲', 1, 'ضعیف'],
  ['aaaaaaaaA1!', 1, 'ضعیف'],
  ['abcdefghijkl', 2, 'متوسط'],
  ['abcdefgH1', 3, 'خوب'],
  ['abcdefghijK1!', 4, 'عالی'],
])('%j fills %i bars', (password, level, label) => {
  expect(passwordStrength(password)).toEqual({ level, label })
})
