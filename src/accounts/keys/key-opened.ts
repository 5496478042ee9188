import { app } from '../../core/app'
import { S } from '../../core/state'
import { hideRelogBar, syncRelogStrip } from './relog-bar'

/** This device holds the account's key from now on: the bars go, and what is on screen becomes readable. */
export function keyOpened(): void {
  S.e2eeReady = true
  hideRelogBar()
  syncRelogStrip()
  showOpened()
  // Words written meanwhile have waited for it, and what was sent meanwhile is sealed for the account's other devices now.
  void app.outboxFlush()
  app.e2eeHealSoon(4000)
}

/** Opens the messages and the chat list with the keys there are now. */
export function showOpened(): void {
  if (S.activeChat) void app.loadPins(S.activeChat)
  void app.tryAgainToOpen()
  void app.openPreviews()
}
