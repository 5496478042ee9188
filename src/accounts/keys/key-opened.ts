import { app } from '../../core/app'
import { S } from '../../core/state'
import { e2eeRefreshOpenChat } from '../sealing/open'
import { hideRelogBar, syncRelogStrip } from './relog-bar'

/** This device holds the account's key from now on: the bars go, and what is on screen becomes readable. */
export function keyOpened(): void {
  S.e2eeReady = true
  hideRelogBar()
  syncRelogStrip()
  showOpened()
}

/** Opens the thread on screen and the chat list with the keys there are now. */
export function showOpened(): void {
  void e2eeRefreshOpenChat().catch(reason => console.warn('[key] messages on screen', reason))
  void app.openPreviews()
}
