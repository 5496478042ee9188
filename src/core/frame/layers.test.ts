import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { app } from '../app'
import { $ } from '../dom'
import { element, html } from '../markup'
import { S } from '../state'
import { closeTopLayer } from './layers'

const put = (id: string, className = ''): HTMLElement => {
  const layer = element(html`<div id="${id}" class="${className}"></div>`)
  document.body.append(layer)
  return layer
}

beforeEach(() => {
  document.body.replaceChildren()
  for (const key of Object.keys(app)) delete app[key as keyof typeof app]
  Object.assign(S, { activeChat: null, editMsg: null, replyTo: null, selectMode: false })
})
afterEach(() => vi.useRealTimers())

test('one press closes one layer, the uppermost first', () => {
  app.minimizeCall = () => { $('#callUI')!.hidden = true }
  app.closeAuthSheet = () => $('.auth-overlay')!.remove()
  // Put into the page from the lowest to the highest: only their kind may decide, except where one was opened from another.
  const order = ['profile-screen', 'spk', 'ctxOverlay', 'sheet-overlay', 'lightbox', 'onboard-overlay', 'auth-overlay', 'mcOv', 'callUI', 'ui-confirm']
  for (const name of order) put(name, name)
  const closed: string[] = []
  while (closeTopLayer()) closed.unshift(order.find(name => !closed.includes(name) && (!$(`#${name}`) || $(`#${name}`)!.hidden))!)
  expect(closed).toEqual(order)
})

test('a sheet opened from the sign-in screen closes before it', () => {
  put('signIn', 'auth-overlay')
  put('countries', 'sheet-overlay')
  closeTopLayer()
  expect([!!$('#signIn'), !!$('#countries')]).toEqual([true, false])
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
  const minimized = vi.fn()
  app.minimizeCall = minimized
  expect(closeTopLayer()).toBe(false)
  put('callUI')
  expect(closeTopLayer()).toBe(true)
  expect(minimized).toHaveBeenCalledOnce()
  expect(sheet.isConnected).toBe(true)
})

test.each([[2.5, true], [10, false]])('a recording of %d s is cancelled at once: %s', (seconds, atOnce) => {
  const cancel = vi.fn()
  Object.assign(app, { voiceRec: { active: true, elapsed: () => seconds, cancel } })
  expect(closeTopLayer()).toBe(true)
  expect(cancel).toHaveBeenCalledTimes(atOnce ? 1 : 0)
  if (atOnce) return
  // Another press takes the question away, and the recording goes on.
  expect($('.sheet')!.textContent).toContain('پیام صوتی')
  closeTopLayer()
  expect([$('.sheet'), cancel.mock.calls.length]).toEqual([null, 0])
})

test('in a chat the picker goes first, then the edit, then the reply, then the chat', () => {
  put('msgInput')
  const steps: string[] = []
  let open = true
  Object.assign(S, { activeChat: { id: 1 }, editMsg: {}, replyTo: {} })
  Object.assign(app, {
    _composer: { pickerOpen: () => open, closePicker: () => { open = false; steps.push('picker') } },
    clearEdit: () => { S.editMsg = null; steps.push('edit') }, clearReply: () => { S.replyTo = null; steps.push('reply') },
    closeChat: () => { S.activeChat = null; steps.push('chat') },
  })
  while (closeTopLayer());
  expect(steps).toEqual(['picker', 'edit', 'reply', 'chat'])
})
