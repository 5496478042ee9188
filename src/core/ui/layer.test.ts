import { expect, test } from 'vitest'
import { holdFocus, whenGone } from './layer'
import { element, html } from '../markup'

function open(name: string, height: number, place: HTMLElement = document.body): HTMLElement {
  const layer = element(html`
    <div style="z-index: ${height}"><button id="${name}"></button></div>
  `)
  place.append(layer)
  const button = layer.firstElementChild as HTMLElement
  holdFocus(layer, button)
  return layer
}
const gone = (layer: HTMLElement): Promise<void> =>
  new Promise(resolve => {
    whenGone(layer, () => resolve())
    layer.remove()
  })
const focus = (): string | undefined => document.activeElement?.id

test('what opens beneath a gate has the focus once the gate is gone, and then it goes back to where it was before both', async () => {
  document.body.append(
    element(html`
      <button id="page"></button>
    `),
  )
  document.querySelector<HTMLElement>('#page')!.focus()
  const gate = open('gate', 9)
  const sheet = open('sheet', 3)
  const menu = open('menu', 5)
  expect(focus()).toBe('gate')
  await gone(gate)
  expect(focus()).toBe('menu')
  await gone(menu)
  expect(focus()).toBe('sheet')
  await gone(sheet)
  expect(focus()).toBe('page')
})

test('what opens inside a layer has the focus at once, however low it lies there', () => {
  open('card', 1, open('story', 80))
  expect(focus()).toBe('card')
})
