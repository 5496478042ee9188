// Media that can be looked at once, or for some seconds after it was opened.

export interface OneTimeChoice {
  /** `view_ttl` of the message: 0 for ordinary media, -1 for one look, else seconds. */
  ttl: number
  badge: string
  /** What the composer says after the tap. */
  said: string
  /** What stands under the sheet's switch. */
  line: string
}

const SECONDS = 'بعد از باز شدن'
const CHOICES: readonly OneTimeChoice[] = [
  { ttl: 0, badge: '', said: 'عادی', line: 'خاموش — عکس عادی' },
  { ttl: -1, badge: '۱×', said: 'یک بار دیده می‌شود، بعد پاک', line: 'یک بار دیده می‌شود، بعد پاک' },
  { ttl: 5, badge: '۵ث', said: `${SECONDS} ۵ ثانیه`, line: `${SECONDS}، ۵ ثانیه` },
  { ttl: 15, badge: '۱۵ث', said: `${SECONDS} ۱۵ ثانیه`, line: `${SECONDS}، ۱۵ ثانیه` },
  { ttl: 60, badge: '۶۰ث', said: `${SECONDS} ۱ دقیقه`, line: `${SECONDS}، ۱ دقیقه` },
]
export const ORDINARY: OneTimeChoice = CHOICES[0]!

export function nextChoice(choice: OneTimeChoice): OneTimeChoice {
  return CHOICES[(CHOICES.indexOf(choice) + 1) % CHOICES.length]!
}
