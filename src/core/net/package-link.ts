// Where the Android package is downloaded.
import { NATIVE, shellJson } from '../shell'
import { S } from '../state'
import { PUBLIC_ORIGIN } from './origins'

/** The processor family whose package fits this device; nothing when only the universal one surely does. */
export function deviceAbi(): string {
  const told = NATIVE ? (shellJson<{ abi?: string }>('vpnDiag')?.abi ?? '') : ''
  if (/^(arm64-v8a|armeabi-v7a)$/.test(told)) return told
  // "armv8l" is a 64-bit chip under a system that takes 32-bit packages only.
  return !NATIVE && /android/i.test(navigator.userAgent) && /aarch64|arm64/i.test(navigator.platform) ? 'arm64-v8a' : ''
}

/**
 * A new address for each release: caches on the way would go on handing out the last one.
 * With `all` it is the package that installs on every phone.
 */
export function apkPublicUrl(all = false): string {
  const asked = new URLSearchParams()
  const build = S.apkBuild || S.clientBuild
  const abi = all ? '' : deviceAbi()
  if (build) asked.set('v', build)
  if (abi) asked.set('abi', abi)
  return `${PUBLIC_ORIGIN()}/app.apk?${asked}`.replace(/\?$/, '')
}

export function APK_URL(): string {
  return apkPublicUrl()
}
