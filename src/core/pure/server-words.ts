// What only the words of a refusal tell, because the service sends no code for it. The local server's tests hold its own words against these.
const MEANINGS = {
  /** The wallet holds too little. */
  short: /موجودی/,
  /** The month's volume is used up. */
  volume: /حجمِ این ماه|سهمیهٔ ارسال/,
  /** The chat is no more, or no longer for this person. */
  gone: /گفتگو پیدا نشد/,
  /** What was to be deleted isn't there. */
  missing: /پیدا نشد|یافت نشد|دیگر نیست|حذف شده/,
  /** Somebody else has decided already. */
  decided: /قبلاً بررسی|یافت نشد/,
  /** Which field of a form the refusal is about. */
  username: /نام کاربری|یوزرنیم|ایمیل وارد نکن/,
  password: /رمز/,
  phone: /موبایل|شماره/,
  code: /کد/,
}

export function means(meaning: keyof typeof MEANINGS, words = ''): boolean {
  return MEANINGS[meaning].test(words.replaceAll('\u200C', ''))
}
