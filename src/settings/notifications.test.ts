import { expect, test, vi } from 'vitest'
import { notificationsOn, toggleNotifications } from './notifications'

test('the switch goes off at once, though neither the push service nor the server can be reached', async () => {
  vi.stubGlobal('Notification', { permission: 'granted' })
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(() => {
        /* a shutdown */
      }),
  )
  const subscription = { endpoint: 'https://push.test/1', unsubscribe: async () => true }
  vi.stubGlobal('navigator', {
    onLine: true,
    serviceWorker: { getRegistration: async () => ({ pushManager: { getSubscription: async () => subscription } }) },
  })
  const shown: boolean[] = []
  void toggleNotifications(() => shown.push(notificationsOn()))
  await vi.waitFor(() => expect(shown).toEqual([false]))
})
