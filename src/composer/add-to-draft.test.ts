import { expect, test, vi } from 'vitest'
import { addToDraft } from './add-to-draft'
import { field, me, openChat, reza, type } from './composer.fixture'
import { draftKeyOf, draftOf } from './drafts'
import { S } from '../core/state'

test('words from elsewhere join those in the field, and on a full phone nothing changes', () => {
  S.me = me
  openChat()
  type('نان')
  expect(addToDraft(reza.id, 'شیر')).toBe(true)
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(addToDraft(reza.id, 'پنیر')).toBe(false)
  expect([field().value, draftOf(draftKeyOf(reza.id))]).toEqual(['نان\nشیر', 'نان\nشیر'])
})
