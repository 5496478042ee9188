import { expect, test } from 'vitest'
import { passwordAdvice } from './password-advice'

test.each([
  ['', 0, 'رمزی بساز که حدس‌زدنی نباشد'],
  ['aB1!xyz', 1, 'دست‌کم ۸ حرف'],
  ['12345678', 1, 'رمزی بساز که حدس‌زدنی نباشد'],
  ['abcdefgh', 2, 'قابلِ قبول'],
  ['abcdefgh1', 3, 'خوب 👍'],
  ['رمزتازه۱۴', 3, 'خوب 👍'],
  ['abcdefgh1!', 4, 'عالی 💪'],
  ['abcdefghij1!', 4, 'عالی 💪'],
])('%j fills %i bars', (password, level, label) => {
  expect(passwordAdvice(password)).toEqual({ level, label })
})
