import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { app } from '../app'
import { deviceMemory } from '../device'
import { $ } from '../dom'
import { S } from '../state'
import { maybeAskContacts } from './contacts-prompt'
import { closeTopLayer } from './layers'

const DAY = 86_400_000
const NEXT = 'contacts_prompt_next'
const card = (): HTMLElement | null => $('.notif-ask')

beforeEach(() => {
  vi.useFakeTimers()
  S.guest = false
  S.ui = {}
  app.contactsPickerSupported = () => true
  app.syncDeviceContacts = async () => {}
  deviceMemory.del(NEXT)
  deviceMemory.del('contacts_synced')
})
afterEach(() => {
  card()?.remove()
  vi.useRealTimers()
})

test('it waits for an update prompt without using up its turn', () => {
  const prompt = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'upd-modal' }))
  maybeAskContacts()
  vi.advanceTimersByTime(24_000)
  expect(card()).toBeNull()
  expect(deviceMemory.get(NEXT)).toBeNull()
  prompt.remove()
  vi.advanceTimersByTime(12_000)
  expect(card()).not.toBeNull()
})

test('put off, it returns after its days; once a sync has worked, never again', () => {
  maybeAskContacts()
  $('.notif-ask [data-later]')!.click()
  vi.advanceTimersByTime(4 * DAY - 1)
  maybeAskContacts()
  expect(card()).toBeNull()

  vi.advanceTimersByTime(1)
  maybeAskContacts()
  app.syncDeviceContacts = async done => done?.()
  $('.notif-ask [data-sync]')!.click()
  vi.advanceTimersByTime(90 * DAY)
  maybeAskContacts()
  expect(card()).toBeNull()
})

test.each([
  [
    'a guest',
    () => {
      S.guest = true
    },
  ],
  [
    'a browser that reads no contacts',
    () => {
      app.contactsPickerSupported = () => false
    },
  ],
  [
    'a card that the admin switched off',
    () => {
      S.ui = { start_flow: { items: { contacts: { on: false } } } }
    },
  ],
])('%s: no card', (_case, arrange) => {
  arrange()
  maybeAskContacts()
  expect(card()).toBeNull()
  expect(deviceMemory.get(NEXT)).toBeNull()
})

test('it never lies on a chat’s field, and Back closes it first', () => {
  S.activeChat = { id: 1 } as typeof S.activeChat
  maybeAskContacts()
  expect([card(), deviceMemory.get(NEXT)]).toEqual([null, null])
  S.activeChat = null
  vi.advanceTimersByTime(12_000)
  expect(card()).not.toBeNull()
  expect([closeTopLayer(), card()]).toEqual([true, null])
})
