import { $ } from '../core/dom'
import { wordsOf } from '../core/failures'
import { fill } from '../core/markup'
import type { ApiError } from '../core/net/api'
import { busyButton } from '../core/ui/busy'
import { failedState, offlineEmpty } from '../core/ui/states'

/** Neither the server nor this device has what a page shows. Only a missing network is the phone's; for the rest there is another try. */
export function unreadState(place: HTMLElement, failure: unknown, missing: string, again: () => unknown): void {
  if ((failure as ApiError).offline) return fill(place, offlineEmpty(missing))
  fill(place, failedState(wordsOf(failure)))
  const button = $<HTMLButtonElement>('[data-retry]', place)!
  button.onclick = () => void busyButton(button, '', again)
}
