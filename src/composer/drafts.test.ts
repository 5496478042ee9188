import { expect, test, vi } from 'vitest'
import { draftOf, keepDraft } from './drafts'

test('words that a full device doesn’t take are there as long as the page', () => {
  vi.stubGlobal('localStorage', {
    getItem: () => null,
    removeItem: () => undefined,
    setItem: () => {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  keepDraft('draft:7:1', 'سلام')
  expect(draftOf('draft:7:1')).toBe('سلام')
  keepDraft('draft:7:1', '')
  expect(draftOf('draft:7:1')).toBe('')
})
