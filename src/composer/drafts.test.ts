import { expect, test, vi } from 'vitest'
import type { Message } from '../conversation/types'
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

test('new words for a message outlast a killed app, and go with the message', async () => {
  vi.unstubAllGlobals()
  const message = { id: 5, type: 'text', text: 'ساعت پنج' } as Message
  /** Starts the app anew and edits the message. */
  const edit = async (): Promise<typeof import('./composer.fixture')> => {
    vi.resetModules()
    document.body.replaceChildren()
    const page = await import('./composer.fixture')
    const [{ S }, { setEdit }] = await Promise.all([import('../core/state'), import('./bars')])
    S.me = page.me
    page.slowQueue()
    page.openChat()
    setEdit(message)
    return page
  }
  ;(await edit()).type('ساعت پنج، زنگ سوم')
  const { field, openChat } = await edit()
  expect(field().value).toBe('ساعت پنج، زنگ سوم')
  const { dropRewritten } = await import('./drafts')
  dropRewritten(message.id)
  expect((await edit()).field().value, 'still being written').toBe('ساعت پنج، زنگ سوم')
  openChat()
  dropRewritten(message.id)
  expect((await edit()).field().value).toBe('ساعت پنج')
})
