import { expect, test } from 'vitest'
import { wireControls } from './controls'
import { isHeld } from './pausing'
import type { Playing } from './playing'
import { $, appRoot } from '../../core/dom'
import { fill, html } from '../../core/markup'

test('a story waits for whoever goes through its buttons by keyboard, and goes on when they let it', () => {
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
  const press = (key: string): boolean => appRoot.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const pause = $('[data-do="pause"]')!
  const held: boolean[] = []
  const look = (): number => held.push(isHeld(viewer))

  // A tap gives it the focus too.
  pause.focus()
  look()
  press('Tab')
  look()
  pause.click()
  look()
  pause.click()
  look()
  pause.click()
  press('Tab')
  $('#other')!.focus()
  look()
  appRoot.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  look()
  expect(held).toEqual([false, true, false, true, true, false])
})
