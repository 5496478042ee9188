// What a tapped notification or one of the installed app's shortcuts put into the address.
import { app } from '../app'
import { S } from '../state'
import { switchTab } from './dock'

const TABS = ['store', 'chat', 'myconfigs', 'wallet', 'guide']

export function followStartParameters(): void {
  const asked = new URLSearchParams(location.search)
  const go = asked.get('go') ?? ''
  const chat = Number(asked.get('chat')), order = Number(asked.get('svc_order'))
  if (TABS.includes(go)) later(80, () => { switchTab(go); clearAddress() })
  if (go === 'pro') {
    clearAddress()
    later(120, () => { if (!S.guest) app.openProPage?.() })
  }
  if (chat > 0) {
    clearAddress()
    later(80, () => app.openChat?.(chat))
  }
  if (order > 0) {
    clearAddress()
    later(80, () => { if (!S.guest) app.SvcStore?.openOrder(order) })
  }
}

/** A reload is no second tap. Back stays armed in the same entry. */
function clearAddress(): void { history.replaceState(history.state, '', '/') }

/** The screen stays as it is when what was asked for can't be opened. */
function later(ms: number, open: () => unknown): void {
  setTimeout(async () => {
    try { await open() } catch (reason) { console.warn('[start] address', reason) }
  }, ms)
}
