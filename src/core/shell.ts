// The way to the Android shell. Shells in people's hands are older than this page, so every member may be missing.
import type { Notice } from './pure/destinations'

/** What the shell gives the page; each call is synchronous. */
export interface ShellBridge {
  otaReady(): void
  vpnCaps(): string
  vpnDiag(): string
  /** Whether the shell has a tunnel engine. */
  vpnSupported(): boolean
  /** Times the servers of a configuration; `tags` names up to five of them, joined by ",". */
  vpnPing(config: string, tags: string, seconds: number): string
  /** Each start answers at once: nothing when it began, "consent" while Android asks the person, else what went wrong. */
  vpnStart(config: string, socksPort: number, label: string, probeHost: string): string
  vpnState(): string
  /** Nothing when the core accepts the configuration, else its words. */
  vpnTest(config: string): string
  /** The newer engine measures and chooses its servers by itself. */
  vpnStart2(job: string): string
  vpnState2(): string
  /** Whether Iran's sites bypass the tunnel; the shell keeps it for starts without the page. */
  vpnSetSplit(on: boolean): void
  vpnStop(): void
  /** The shell's own build. */
  otaInfo(): string
  /** The package that installed it; "desktop" in a desktop shell. */
  installer(): string
  /** The fingerprint of the certificate that signed it, in 64 hexadecimal digits. */
  signature(): string
  notifEnabled(): boolean
  openNotifSettings(): void
  /** The app's page in the phone's settings. */
  openAppSettings(): void
  pushInhouse(on: boolean, origin: string, token: string): void
  linkTake(): string
  shareTake(): string
  shareClear(): void
  moveToBack(): boolean
  /**
   * A call goes on: its microphone, network and camera stay alive while the phone is locked or the app is behind.
   * `t0` is when it connected, in milliseconds, 0 before. If the app is removed meanwhile, the shell tells `leaveUrl`.
   */
  callStart(label: string, video: boolean, t0: number, leaveUrl: string, token: string, room: string): void
  callStop(): void
  keepScreenOn(on: boolean): void
  /** The screen goes dark at the ear. */
  callProximity(on: boolean): void
  /** Leaving the app opens a small window with the picture. */
  callPip(on: boolean): void
  /** The page shows above the phone's lock. */
  callOverLock(on: boolean): void
  /** Asks for the permission that a connected Bluetooth headset needs; true when it asked. */
  callBluetooth(): boolean
  keyguardLocked(): boolean
  /** Forbids screenshots, until `secureOff`. */
  secureOn(): void
  secureOff(): void
  /** Never called: where it stands, the shell notices screenshots and calls the page's `__veskShot`. */
  onScreenshot(): void
  /** Saving a file to the phone: a new file, its slices in base64, and its end, which answers what went wrong or nothing. */
  saveStart(name: string, type: string): boolean
  saveChunk(slice: string): boolean
  saveFinish(): string
  /** Takes away what was written of it. */
  saveAbort(): void
  /** Why the last step was refused. */
  saveError(): string
}

/** The phone's own services, as plugins of the shell. */
export interface PhonePlugins {
  Push: {
    checkPermission(): Promise<{ receive: string }>
    requestPermission(): Promise<{ receive: string }>
    register(): Promise<void>
    unregister?(): Promise<void>
    /** The notices on the phone's screen, with what their pushes said. */
    shown?(): Promise<{ id: string; data?: Notice }[]>
    takeAway?(ids: string[]): Promise<void>
    on(event: 'token', listener: (token: { value: string }) => void): void
    on(event: 'error', listener: (reason: unknown) => void): void
    on(event: 'tapped', listener: (tap: { notification?: { data?: Notice } }) => void): void
  }
  App: { on(event: 'resume', listener: () => void): void }
  Haptics: { impact(options: { style: 'LIGHT' | 'MEDIUM' }): Promise<void> }
  Contacts: {
    checkPermission(): Promise<{ contacts: string }>
    requestPermission(): Promise<{ contacts: string }>
    getContacts(): Promise<{ contacts: { name: string; phones: string[] }[] }>
  }
}

interface PhoneBridge {
  native?: boolean
  plugins?: Partial<PhonePlugins>
  /** Older shells know a plugin only once it has been asked for by name. */
  registerPlugin?(name: string): unknown
  fileAddress?(path: string): string
}

interface ShellGlobals {
  __VESK_NATIVE__?: { origins?: string[]; platform?: string }
  VeskApp?: Partial<ShellBridge>
  VeskPhone?: PhoneBridge
}
const page = globalThis as ShellGlobals

/** The page runs on a phone that has the bridge; a desktop shell has none. */
export const PHONE_BRIDGE: boolean = !!page.VeskPhone
/** The page runs inside a shell. */
export const NATIVE: boolean = PHONE_BRIDGE || page.__VESK_NATIVE__ !== undefined

export function nativeConfig(): { origins?: string[]; platform?: string } {
  return page.__VESK_NATIVE__ ?? {}
}

export function shellOffers(member: keyof ShellBridge): boolean {
  return typeof page.VeskApp?.[member] === 'function'
}

/** Calls the shell; nothing when it lacks the member or fails. */
export function shell<M extends keyof ShellBridge>(
  member: M,
  ...args: Parameters<ShellBridge[M]>
): ReturnType<ShellBridge[M]> | undefined {
  try {
    return shellOrThrow(member, ...args)
  } catch {
    return undefined /* an older or failing shell counts as one without the member */
  }
}

/** For calls whose failure the user must hear of. */
export function shellOrThrow<M extends keyof ShellBridge>(
  member: M,
  ...args: Parameters<ShellBridge[M]>
): ReturnType<ShellBridge[M]> | undefined {
  // Called on the interface itself: the web view refuses detached members.
  const bridge = page.VeskApp as Record<string, ((...values: unknown[]) => unknown) | undefined> | undefined
  return bridge?.[member]?.(...args) as ReturnType<ShellBridge[M]> | undefined
}

export function shellJson<T>(
  member: 'vpnCaps' | 'vpnDiag' | 'vpnState' | 'vpnState2' | 'otaInfo' | 'shareTake',
): T | undefined {
  try {
    return (JSON.parse(shell(member) || 'null') as T) ?? undefined
  } catch {
    return undefined /* not JSON */
  }
}

/** A plugin of the phone bridge, where the page runs on a phone that has it. */
export function plugin<Name extends keyof PhonePlugins>(name: Name): PhonePlugins[Name] | undefined {
  try {
    const phone = page.VeskPhone
    if (!phone?.native) return undefined
    return phone.plugins?.[name] ?? (phone.registerPlugin?.(name) as PhonePlugins[Name] | undefined)
  } catch {
    return undefined /* the bridge doesn't know it */
  }
}

/** The address under which the page can load a file that the shell copied in. */
export function shellFileAddress(path: string): string | undefined {
  try {
    return page.VeskPhone?.fileAddress?.(path)
  } catch {
    return undefined /* no such file */
  }
}

/** A short tick that the finger feels. */
export function haptic(kind: 'light' | 'medium' = 'light'): void {
  const medium = kind === 'medium'
  const phone = plugin('Haptics')
  const vibrate = (): unknown => navigator.vibrate?.(medium ? 22 : 12)
  // Whatever a shell makes of it, what the finger did goes on.
  if (phone) (async () => phone.impact({ style: medium ? 'MEDIUM' : 'LIGHT' }))().catch(vibrate)
  else vibrate()
}
