// The phone's side of a call: a service that keeps it alive, with a notification that can end it.
import type { ShellBridge } from '../src/core/shell'

type Members = Pick<
  ShellBridge,
  | 'callStart'
  | 'callStop'
  | 'keepScreenOn'
  | 'callProximity'
  | 'callPip'
  | 'callOverLock'
  | 'callBluetooth'
  | 'keyguardLocked'
>

interface Service {
  label: string
  video: boolean
  t0: number
  leaveUrl: string
  token: string
  room: string
}

/** What the phone does for a call just now. */
const phoneCall = {
  service: null as Service | null,
  screenOn: false,
  proximity: false,
  pip: false,
  overLock: false,
  locked: false,
  headset: false,
}

export const callMembers: Members = {
  callStart: (label, video, t0, leaveUrl, token, room) => {
    phoneCall.service = { label, video, t0, leaveUrl, token, room }
  },
  callStop: () => {
    phoneCall.service = null
  },
  keepScreenOn: on => {
    phoneCall.screenOn = on
  },
  callProximity: on => {
    phoneCall.proximity = on
  },
  callPip: on => {
    phoneCall.pip = on
  },
  callOverLock: on => {
    phoneCall.overLock = on
  },
  callBluetooth: () => phoneCall.headset,
  keyguardLocked: () => phoneCall.locked,
}

export const callControls = {
  phoneCall,
  /** The end button of the notification. */
  hangUpFromNotification: (): void => (window as { __veskHangup?: () => void }).__veskHangup?.(),
  /** The small window opens when the app is left in a video call, and closes when it is back. */
  smallWindow: (open: boolean): void => {
    if (phoneCall.pip || !open) dispatchEvent(new CustomEvent('vesk:pip', { detail: open }))
  },
  /** Swiped away in the middle of a call: the service tells the server by itself. */
  async removeApp(): Promise<void> {
    const { service } = phoneCall
    if (service?.room)
      await fetch(service.leaveUrl, {
        method: 'POST',
        headers: { Authorization: `Bearer ${service.token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ room: service.room }),
      })
  },
}
