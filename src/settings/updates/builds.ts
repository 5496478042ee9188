// Whether a newer build than the running one can be had here.
import { APP_VERSION } from '../../core/build'
import { NATIVE, nativeConfig, PHONE_BRIDGE, shell, shellJson } from '../../core/shell'
import { PUBLIC_ORIGIN } from '../../core/net/origins'
import { S } from '../../core/state'

/** By whole numbers: 1.9.100 is newer than 1.9.99, and 2.0 is 2.0.0. */
export function newerBuild(one: string, other: string): boolean {
  const [a, b] = [one, other].map(build => build.trim().split('.').map(part => parseInt(part, 10) || 0)) as [number[], number[]]
  for (let at = 0; at < Math.max(a.length, b.length); at++) {
    const difference = (a[at] ?? 0) - (b[at] ?? 0)
    if (difference) return difference > 0
  }
  return false
}

/** The store brings its own updates. */
export const fromStore = (): boolean => NATIVE && shell('installer') === 'com.android.vending'

/** On a phone it is the package that counts: the server may hand it out later than the page. */
export function updateAvailable(): boolean {
  return newerBuild((PHONE_BRIDGE && S.apkBuild) || S.clientBuild || '', APP_VERSION) && !fromStore() && (!NATIVE || !!packageAddress())
}

/** Where the shell that runs this page is downloaded; a desktop shell may have no address. */
export function packageAddress(): string | undefined {
  if (!PHONE_BRIDGE) return nativeConfig().platform === 'mac' ? S.gates?.desktop_mac : S.gates?.desktop_windows
  const asked = new URLSearchParams()
  const build = S.apkBuild || S.clientBuild, abi = shellJson<{ abi?: string }>('vpnDiag')?.abi ?? ''
  // A new address for each release: caches on the way would go on handing out the last one.
  if (build) asked.set('v', build)
  if (/^(arm64-v8a|armeabi-v7a)$/.test(abi)) asked.set('abi', abi)
  return `${PUBLIC_ORIGIN()}/app.apk?${asked}`.replace(/\?$/, '')
}

const RELEASE_SIGNATURE = (import.meta.env.VITE_RELEASE_SIGNATURE as string | undefined)?.toLowerCase()

/** Android installs no update over a copy that was signed with another key. */
export function signedOtherwise(): boolean {
  const own = shell('signature')
  return !!RELEASE_SIGNATURE && typeof own === 'string' && own.length === 64 && own.toLowerCase() !== RELEASE_SIGNATURE
}
