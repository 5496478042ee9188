import { version } from '../../package.json'
import { APP_LANG } from './i18n/lang'

/** This client's build: sent with every request and compared with the server's newest. */
export const APP_VERSION: string = version
export const IS_EN: boolean = APP_LANG === 'en'
/** English writes Gregorian dates, Persian the solar calendar. */
export const LOCALE: string = IS_EN ? 'en' : 'fa-IR'
