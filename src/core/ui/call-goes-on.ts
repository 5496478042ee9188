import { app } from '../app'
import { toast } from './toast'

/** Asked before the page loads anew for its user: that would end their call, and leave the others waiting for them. When there is one they are told. */
export function callGoesOn(): boolean {
  const goesOn = app.inCall()
  if (goesOn) toast('تماس در جریان است — برای پایان، دکمهٔ قرمز را بزن')
  return goesOn
}
