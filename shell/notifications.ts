import type { PhonePlugins, ShellBridge } from '../src/core/shell'
import { pluginEvents } from './events'
import { change, phone } from './phone-state'

const events = pluginEvents()

export const notificationMembers: Pick<
  ShellBridge,
  'notifEnabled' | 'openNotifSettings' | 'openAppSettings' | 'pushInhouse'
> = {
  notifEnabled: () => phone.notifications === 'granted',
  openAppSettings: () => {
    /* as below, for the microphone and the camera */
  },
  openNotifSettings: () => {
    /* the person changes the switch with `setNotifications` and comes back with `resume` */
  },
  pushInhouse: () => {
    /* the recorded call tells what the poller was given */
  },
}

// Android answers "prompt" until the person has decided, and asks no more after a refusal.
const receive = (): { receive: string } => ({ receive: phone.notifications === 'ask' ? 'prompt' : phone.notifications })

export const Push: PhonePlugins['Push'] = {
  checkPermission: async () => receive(),
  requestPermission: async () => {
    if (phone.notifications === 'ask') change({ notifications: phone.answer })
    return receive()
  },
  register: async () => {
    if (!phone.pushToken) change({ pushToken: `phone-${crypto.randomUUID()}` })
    // The push service answers later than the call.
    setTimeout(() => events.fire('token', { value: phone.pushToken }))
  },
  unregister: async () => change({ pushToken: '' }),
  shown: async () => phone.shown,
  takeAway: async ids => change({ shown: phone.shown.filter(({ id }) => !ids.includes(id)) }),
  on: events.on,
}

export const notificationControls = {
  /** The switch in the system's settings. */
  setNotifications: (notifications: 'ask' | 'granted' | 'denied'): void => change({ notifications }),
  /** What the person will answer when the system asks. */
  willAnswer: (answer: 'granted' | 'denied'): void => change({ answer }),
  showNotification: (data: Record<string, string | number>): void =>
    change({ shown: [...phone.shown, { id: crypto.randomUUID(), data }] }),
  tapNotification: (data: Record<string, unknown>): void => events.fire('tapped', { notification: { data } }),
}
