import { expect, test, vi } from 'vitest'
import { longSheet } from './long-sheet'
import { $ } from '../dom'
import { html, nodes } from '../markup'

test('beside its page a tap around it does nothing; on a phone that is turned upright meanwhile it closes the sheet', () => {
  const screen = { matches: true }
  vi.stubGlobal('matchMedia', () => screen)
  document.body.replaceChildren(
    nodes(html`
      <div id="app">
        <main id="mainView"></main>
        <section id="chatView"></section>
      </div>
    `),
  )
  longSheet(
    html`
      <h2>تیکت جدید</h2>
    `,
    () => {
      /* nothing to wire */
    },
  )
  const overlay = $('.sheet-overlay[data-beside]')!
  overlay.click()
  expect(overlay.isConnected).toBe(true)
  screen.matches = false
  overlay.click()
  expect(overlay.isConnected).toBe(false)
  vi.unstubAllGlobals()
})
