// The call screen takes the keyboard's focus from wherever it is, and gives it back once the call is small or over.
import { giveBack } from '../core/ui/focus'
import { placeOfFocus } from '../core/ui/layer'

const inCall = (place: Element | null): boolean => !!place?.closest('#callUI, #callBar, #callPip')
export const callHasFocus = (): boolean => inCall(document.activeElement)

let before: HTMLElement | null = null

export function noteFocus(): void {
  const place = placeOfFocus()
  // The bar of a small call goes with it.
  if (!inCall(place)) before = place
}

export function returnFocus(): void {
  if (callHasFocus()) (document.activeElement as HTMLElement).blur()
  giveBack(before)
}
