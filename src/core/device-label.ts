/** The first that matches names the system; the order keeps an iPhone from being a Mac. */
const SYSTEMS: [RegExp, string][] = [
  [/iphone|ipad|ipod|ios/i, 'iOS'],
  [/android/i, 'اندروید'],
  [/windows/i, 'ویندوز'],
  [/mac os|macintosh/i, 'مک'],
  [/linux/i, 'لینوکس'],
]
/** Browsers also name those that they are related to. */
const BROWSERS: [RegExp, string][] = [
  [/edg/i, 'Edge'],
  [/opr|opera/i, 'Opera'],
  [/crios/i, 'Chrome'],
  [/firefox|fxios/i, 'Firefox'],
  [/chrome/i, 'Chrome'],
  [/safari/i, 'Safari'],
]

/** A short name for the device behind a browser's description of itself. */
export function deviceLabel(userAgent?: string | null): string {
  if (!userAgent) return 'دستگاه ناشناس'
  const found = [BROWSERS, SYSTEMS].flatMap(list => list.find(([sign]) => sign.test(userAgent))?.[1] ?? [])
  return (found.join(' · ') || userAgent.slice(0, 42)) + (/standalone|wv/i.test(userAgent) ? ' · اپ' : '')
}
