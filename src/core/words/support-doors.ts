// The doors of the support page, as they are until staff name them otherwise.

/** Each topic by its key, which is also its title: its icon and its line. */
export const SUPPORT_TILES: readonly (readonly [key: string, icon: string, line: string])[] = [
  ['اتصال', 'plug', 'وصل نمی‌شوم'],
  ['پرداخت و کیفِ پول', 'wallet', 'شارژ و خرید'],
  ['سرویس و تمدید', 'refresh', 'حجم و روز'],
  ['حساب و ورود', 'profile', 'رمز و ورود'],
]
