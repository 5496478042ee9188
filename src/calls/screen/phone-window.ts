// Whoever leaves the app during a video call keeps the picture in a small window of the phone: it shows the call screen.
import { $ } from '../../core/dom'
import { Call, inCall, steps } from '../call'

addEventListener('vesk:pip', event => {
  const open = !!(event as CustomEvent<boolean>).detail
  document.documentElement.classList.toggle('in-pip', open)
  if (!inCall()) return
  if (open && $('#callUI[hidden]')) {
    Call._pipRestored = true
    steps.restoreCall()
  } else if (!open && Call._pipRestored) {
    Call._pipRestored = false
    steps.minimizeCall()
  }
})
