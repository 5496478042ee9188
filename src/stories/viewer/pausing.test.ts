import { expect, test } from 'vitest'
import { wireControls } from './controls'
import { isHeld } from './pausing'
import type { Playing } from './playing'
import { $, appRoot } from '../../core/dom'
import { fill, html } from '../../core/markup'

test('a story waits for whoever goes through its buttons without a finger, and goes on when they let it', () => {
  fill(
    appRoot,
    html`
      <div class="page">
        <button data-do="pause"></button>
        <button id="other"></button>
      </div>
    `,
  )
  const viewer = { root: appRoot, page: $('.page')!, busy: 0, bar: null } as unknown as Playing
  wireControls(viewer)
  const [pause, other] = [$('[data-do="pause"]')!, $('#other')!]
  const held: boolean[] = []
  const look = (): number => held.push(isHeld(viewer))
  const reach = (button: HTMLElement, from: HTMLElement | null): void => {
    button.focus()
    button.dispatchEvent(new FocusEvent('focusin', { bubbles: true, relatedTarget: from }))
    look()
  }

  // A menu that closes gives it the focus too.
  reach(pause, null)
  reach(other, pause)
  reach(pause, other)
  pause.click()
  look()
  pause.click()
  look()
  pause.click()
  reach(other, pause)
  // A finger gives it the focus a moment after its tap, of which a busy phone hears late.
  const tap = new Event('pointerup', { bubbles: true })
  Object.defineProperty(tap, 'timeStamp', { value: performance.now() - 2000 })
  other.dispatchEvent(tap)
  reach(pause, other)
  expect(held).toEqual([false, true, true, false, true, true, false])
})
