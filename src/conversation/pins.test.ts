import { beforeEach, expect, test, vi } from 'vitest'
import { loadPins, pinLabel, pinSegHtml, type Pin } from './pins'
import { pinMessage } from './pinning'
import { ME, openTestChat, said } from './rows/rows.fixture'
import type { Message } from './types'
import { offer } from '../core/app'
import { $, $$ } from '../core/dom'
import { element, html } from '../core/markup'
import { S, type User } from '../core/state'

const emitAck = vi.fn()

beforeEach(() => {
  openTestChat('group')
  document.body.replaceChildren(
    element(html`
      <div id="pinbar" hidden></div>
    `),
  )
  S.socket = { connected: true } as typeof S.socket
  Object.assign(S, { pins: [], pinIds: new Set(), pinIdx: 0 })
  emitAck.mockReset().mockResolvedValue({})
  offer({
    emitAck,
    previewPlain: text => text ?? '',
    previewText: () => '🔥 عکس یک‌بارمصرف',
    e2eeDecryptMessages: async messages => messages,
  })
})

const show = async (...pins: Pin[]): Promise<void> => {
  vi.stubGlobal('fetch', async () => Response.json({ messages: pins }))
  await loadPins(S.activeChat!)
}

test.each([
  [1, 0, '*'],
  [2, 1, '-*'],
  [6, 0, '*---'],
  [6, 2, '-*--'],
  [6, 4, '--*-'],
  [6, 5, '---*'],
])('of %i pins the one at %i stands at %s', (count, shown, segments) => {
  expect([...element(pinSegHtml(count, shown)).children].map(line => (line.className ? '*' : '-')).join('')).toBe(
    segments,
  )
})

test.each<[string, Partial<Pin>, string]>([
  ['its words', {}, 'سلام'],
  ['only its kind while this device can’t open it', { _enc: true, type: 'image', text: 'x8Fg==' }, 'عکس'],
  ['no caption of what is looked at once', { type: 'image', view_ttl: -1, text: 'راز' }, '🔥 عکس یک‌بارمصرف'],
])('a pin says %s', (_, fields, label) => expect(pinLabel(said(fields))).toBe(label))

test('taps go through all pins; one finger takes away one pin, and a member only what is theirs to take', async () => {
  S.me = { id: ME, role: 'user' } as User
  const [own, other, everybody] = [
    said({ text: 'یک' }),
    said({ text: 'دو' }),
    { ...said({ text: 'سه' }), is_global: true },
  ]
  await show(own, other, everybody)
  const label = (): string => $('.pin-body .one-line')!.textContent
  const seen = [1, 2, 3, 4].map(() => {
    const words = label()
    $('.pin-body')!.click()
    return words
  })
  expect(seen).toEqual(['یک', 'دو', 'سه', 'یک'])
  expect(label()).toBe('دو')
  $('[data-unpin]')!.click()
  await show(own, everybody)
  $('[data-unpin]')?.click()
  expect(emitAck.mock.calls).toEqual([['message:pin', { id: other.id, pinned: false, scope: 'me' }]])
  await show(everybody)
  expect([$('[data-unpin]'), $('.pin-list'), $$('.pin-line > i').length]).toEqual([null, null, 1])
  await show()
  expect($('#pinbar')!.hidden).toBe(true)
})

test('a late answer for another chat is dropped', async () => {
  const late = show(said())
  S.activeChat = { ...S.activeChat!, id: 6 }
  await late
  expect(S.pins).toEqual([])
})

test('a pin whose answer gets lost is asked for once more; without a link nobody waits', async () => {
  S.activeChat = { ...S.activeChat!, type: 'saved' }
  const said = async (): Promise<string> => {
    $('.toast')?.remove()
    pinMessage({ id: 5 } as Message, S.activeChat!)
    await vi.waitFor(() => expect($('.toast')).not.toBeNull())
    return $('.toast')!.textContent
  }
  emitAck.mockResolvedValueOnce({ error: 'offline' })
  expect(await said()).toBe('سنجاق شد 📌')
  S.socket = { connected: false } as typeof S.socket
  expect(await said()).toContain('اتصال برقرار نیست')
  expect(emitAck).toHaveBeenCalledTimes(2)
})
