const EXAMPLE = 'tavo_1234'

function fromEmail(typed: string): string {
  const name = typed
    .split('@')[0]!
    .replace(/[^A-Za-z0-9_]/g, '')
    .slice(0, 32)
  return name.length < 3 ? EXAMPLE : name
}

/** The first that applies gives the sentence. */
const RULES: [applies: (typed: string) => boolean, sentence: (typed: string) => string][] = [
  [typed => !typed, () => `یک نام کاربری انتخاب کن — مثلاً: ${EXAMPLE}`],
  [
    typed => /@|\.(com|ir|net|org)$/i.test(typed),
    typed => `ایمیل وارد نکن — اینجا یک «نام کاربری» می‌خواهیم که با آن وارد می‌شوی (مثلاً: ${fromEmail(typed)})`,
  ],
  [typed => /[\u0600-\u06FF]/.test(typed), () => `نام کاربری باید انگلیسی باشد — مثلاً: ${EXAMPLE}`],
  [typed => /^[0-9+]+$/.test(typed), () => `شماره موبایل وارد نکن — یک نام کاربری انتخاب کن، مثلاً: ${EXAMPLE}`],
  [
    typed => typed.includes(' '),
    () => 'نام کاربری نباید فاصله داشته باشد — به‌جای فاصله از _ استفاده کن، مثلاً: tavo_zurel',
  ],
  [typed => typed.length < 3, () => `نام کاربری خیلی کوتاه است — حداقل ۳ حرف، مثلاً: ${EXAMPLE}`],
  [typed => typed.length > 32, () => 'نام کاربری خیلی بلند است — حداکثر ۳۲ حرف'],
  [() => true, () => `نام کاربری فقط حروف انگلیسی، عدد و _ — مثلاً: ${EXAMPLE}`],
]

/** What is wrong with a typed user name that `usernameOk` refused. */
export function usernameHint(name?: string | null): string {
  const typed = name ?? ''
  return RULES.find(([applies]) => applies(typed))![1](typed)
}
