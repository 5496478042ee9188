import { expect, test, vi } from 'vitest'
import { draftOf, keepDraft } from './drafts'

test('words that a full device doesn’t take are there as long as the page', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => { throw new DOMException('full', 'QuotaExceededError') })
  keepDraft('draft:7:1', 'سلام')
  expect(draftOf('draft:7:1')).toBe('سلام')
  keepDraft('draft:7:1', '')
  expect(draftOf('draft:7:1')).toBe('')
})
