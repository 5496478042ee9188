// Advice while a new password is typed; it never refuses one.

const GOOD_SIGNS: readonly ((password: string) => boolean)[] = [
  password => password.length >= 8,
  password => password.length >= 12,
  password => /[a-z]/.test(password) && /[A-Z]/.test(password),
  password => /[0-9]/.test(password),
  password => /[^A-Za-z0-9]/.test(password),
]
const LABELS = ['ضعیف', 'ضعیف', 'متوسط', 'خوب', 'عالی']

/** How many of the four bars are filled, and the word beside them. */
export function passwordStrength(password: string): { level: number; label: string } {
  if (!password) return { level: 0, label: '' }
  const score = Math.min(4, GOOD_SIGNS.filter(holds => holds(password)).length)
  return { level: Math.max(1, score), label: password.length < 8 ? 'کوتاه' : LABELS[score]! }
}
