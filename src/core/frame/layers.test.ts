import { beforeEach, expect, test, vi } from 'vitest'
import { announce, forgetAnnounced } from '../announce'
import { $ } from '../dom'
import { element, html } from '../markup'
import { closeTopLayer, overlay } from './layers'

const put = (id: string, className = ''): HTMLElement => {
  const layer = element(html`
    <div id="${id}" class="${className}"></div>
  `)
  document.body.append(layer)
  return layer
}

beforeEach(() => {
  document.body.replaceChildren()
  forgetAnnounced()
})

test('an update prompt that a call hides keeps nobody from going back', () => {
  put('update', 'upd-modal')
  put('sheet', 'sheet-overlay')
  expect(closeTopLayer()).toBe(false)
  document.documentElement.classList.add('call-up')
  expect(closeTopLayer()).toBe(true)
  document.documentElement.classList.remove('call-up')
})

test('one press closes one layer, the uppermost first', () => {
  announce({
    layers: [
      { place: 'viewer', ...overlay('#lightbox') },
      { place: 'page', ...overlay('.profile-screen') },
      { place: 'cover', ...overlay('.auth-overlay') },
      { place: 'call', ...overlay('#callUI') },
    ],
  })
  // Put into the page from the lowest to the highest: only their kind may decide, except where one was opened from another.
  const order = [
    'profile-screen',
    'lightbox',
    'ctxOverlay',
    'sheet-overlay',
    'onboard-overlay',
    'auth-overlay',
    'callUI',
    'ui-confirm',
  ]
  for (const name of order) put(name, name)
  const closed: string[] = []
  while (closeTopLayer())
    closed.unshift(order.find(name => !closed.includes(name) && (!$(`#${name}`) || $(`#${name}`)!.hidden))!)
  expect(closed).toEqual(order)
})

test('a layer that is fading away is gone: Back goes to the next one', () => {
  put('below', 'sheet-overlay')
  put('above', 'sheet-overlay leaving')
  closeTopLayer()
  expect([!!$('#below'), !!$('#above')]).toEqual([false, true])
})

test('a layer with a way out of its own is left that way', () => {
  const asked = vi.fn()
  Object.assign(put('sheet', 'sheet-overlay'), { _back: asked })
  expect(closeTopLayer()).toBe(true)
  expect(asked).toHaveBeenCalledOnce()
  expect($('#sheet')).not.toBeNull()
})

test('behind the app lock nothing can be reached but a call', () => {
  put('lockScreen')
  const sheet = put('sheet', 'sheet-overlay')
  announce({
    layers: [
      { place: 'call', reach: 'lock', ...overlay('#callUI') },
      { place: 'cover', reach: 'gate', ...overlay('.auth-overlay') },
    ],
  })
  put('signIn', 'auth-overlay')
  expect(closeTopLayer()).toBe(false)
  put('callUI')
  expect(closeTopLayer()).toBe(true)
  expect([$('#callUI'), sheet.isConnected]).toEqual([null, true])
})
