// What people are told when something fails. Only words that were written for them reach them.
import { Explained } from './pure/explained'
import { toast } from './ui/toast'

export { Explained }

/** The words for the person; none when they have been told. What nobody expected goes to the console, and `otherwise` stands for it. */
export function wordsOf(failure: unknown, otherwise = 'انجام نشد — دوباره امتحان کن'): string {
  if (failure instanceof Explained) return failure.handled ? '' : failure.message || otherwise
  console.error('[unexpected]', failure)
  return otherwise
}

/** In its form; aloud when that was closed during the wait, or whoever has left it would take it for done. */
export function tellIn(place: HTMLElement, failure: unknown, otherwise?: string): void {
  if (place.isConnected) place.textContent = wordsOf(failure, otherwise)
  else tellFailure(failure, otherwise)
}

export function tellFailure(failure: unknown, otherwise?: string): void {
  const words = wordsOf(failure, otherwise)
  if (words) toast(words)
}
