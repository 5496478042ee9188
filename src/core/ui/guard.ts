import { giveBack } from './focus'
import { tellFailure } from '../failures'

/** Does what the user asked for. False when it failed; then they know why. */
export async function guard(work: () => unknown, otherwise = 'انجام نشد — اتصال را بررسی کن'): Promise<boolean> {
  try {
    await work()
    return true
  } catch (failure) {
    tellFailure(failure, otherwise)
    return false
  }
}

/** The same for a button that keeps its look: while its work lasts, another tap does nothing. */
export async function guardTap(button: HTMLButtonElement, work: () => unknown, otherwise?: string): Promise<void> {
  if (button.disabled) return
  const focused = document.activeElement === button
  button.disabled = true
  await guard(work, otherwise)
  button.disabled = false
  // A disabled button loses the keyboard's place.
  if (focused) giveBack(button)
}
