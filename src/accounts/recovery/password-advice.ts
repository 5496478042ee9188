// Advice for whoever chooses a new password with a code that has come to their phone: there it goes step by step.
import { foldDigits } from '../../core/text'
import { isGuessed } from '../sign-in/password-strength'

const BEGIN = 'رمزی بساز که حدس‌زدنی نباشد'
const WORDS = ['دست‌کم ۸ حرف', 'قابلِ قبول', 'خوب 👍', 'عالی 💪', 'عالی 💪']

const MORE: readonly ((password: string) => boolean)[] = [
  password => password.length >= 12,
  password => /[A-Za-z\u0600-\u06FF]/.test(password) && /[0-9]/.test(password),
  password => /[^A-Za-z0-9\u0600-\u06FF]/.test(password),
]

export function passwordAdvice(typed: string): { level: number; label: string } {
  if (!typed) return { level: 0, label: BEGIN }
  const password = foldDigits(typed)
  const long = password.length >= 8
  if (long && isGuessed(password)) return { level: 1, label: BEGIN }
  const good = long ? 1 + MORE.filter(holds => holds(password)).length : 0
  return { level: Math.min(4, good + 1), label: WORDS[good]! }
}
