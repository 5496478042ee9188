import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const find = (...names: string[]): string | undefined =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap(folder => names.map(name => join(folder, name)))
    .find(existsSync)

/** The system's browser; nothing is ever downloaded. */
export const CHROMIUM: string | undefined =
  process.env.CHROMIUM || find('chromium', 'chromium-browser', 'google-chrome')

/** The same without a desktop browser's own windows: it leaves two thirds of the processor free. It can't show notifications, nor open a microphone. */
export const QUICK_CHROMIUM: string | undefined = process.env.CHROMIUM || find('chromium-headless-shell') || CHROMIUM

export const LAUNCH_ARGS = [
  '--use-fake-device-for-media-stream',
  '--allow-loopback-in-peer-connection',
  '--disable-features=WebRtcHideLocalIpsWithMdns',
]
