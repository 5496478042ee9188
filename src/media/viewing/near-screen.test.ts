import { expect, test, vi } from 'vitest'
import { element, html } from '../../core/markup'
import { whenNear } from './near-screen'

test('a place is not watched while its rows are skipped, and still loads once when it comes near', () => {
  const watched = new Set<Element>()
  let notice = (_entries: { isIntersecting: boolean; target: Element }[]): void => {
    /* nobody watches yet */
  }
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: typeof notice) {
        notice = callback
      }
      observe(place: Element): void {
        watched.add(place)
      }
      unobserve(place: Element): void {
        watched.delete(place)
      }
    },
  )
  const rows = document.body.appendChild(
    element(html`
      <div>
        <p><i></i></p>
      </div>
    `),
  )
  const place = rows.querySelector('i')!
  const load = vi.fn()
  whenNear(load)(place)
  const browserSays = (skipped: boolean): number => {
    rows.dispatchEvent(Object.assign(new Event('contentvisibilityautostatechange', { bubbles: true }), { skipped }))
    return watched.size
  }
  expect([browserSays(true), browserSays(false)]).toEqual([0, 1])
  notice([{ isIntersecting: false, target: place }])
  expect(load).not.toHaveBeenCalled()
  notice([{ isIntersecting: true, target: place }])
  expect([load.mock.calls, browserSays(true), browserSays(false)]).toEqual([[[place]], 0, 0])
  rows.remove()
})
