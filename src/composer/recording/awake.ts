// Whoever speaks doesn't touch the phone: it would go dark, and the recording would pause with it.
import { shell } from '../../core/shell'

let awake = false
let lock: Promise<WakeLockSentinel | undefined> | undefined

export function stayAwake(on: boolean): void {
  if (on === awake) return
  awake = on
  shell('keepScreenOn', on)
  void lock?.then(held => held?.release())
  lock = on
    ? (navigator.wakeLock as WakeLock | undefined)?.request('screen').catch(() => undefined /* it saves its battery */)
    : undefined
}
