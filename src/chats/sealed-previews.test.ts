import { expect, test, vi } from 'vitest'
import { openPreviews } from './known-chats'
import { e2eeDecryptPreviews, openedLast } from './sealed-previews'
import { app } from '../core/app'
import { S } from '../core/state'

test('the list opens with the key, without a word from the server, and what no key opened opens with a later one', async () => {
  const request = vi.fn()
  vi.stubGlobal('fetch', request)
  const keys = new Set<string>()
  app.e2eeQuoteText = (_, body) => body
  app.E2EE = {
    hasOld: () => false,
    decrypt: async (text: string, key: string) => {
      if (!keys.has(key)) throw new Error('no such key')
      return text.slice('sealed:'.length)
    },
  } as unknown as typeof app.E2EE
  const sealed = (id: number, text: string, enc_key: string) =>
    ({
      id,
      type: 'private',
      title: '',
      last_message: { id, type: 'text', text: `sealed:${text}`, enc: 1, enc_key } as never,
    }) as const
  S.chats = [sealed(1, 'سلام', 'new'), sealed(2, 'پارسال', 'old')]
  const readable = (): (string | undefined)[] =>
    S.chats.map(openedLast).map(last => (last?._dec ? last.text : undefined))

  S.e2eeReady = false
  await openPreviews()
  expect(readable()).toEqual([undefined, undefined])
  S.e2eeReady = true
  // Each new list would try in vain again.
  await openPreviews()
  const tries = vi.spyOn(app.E2EE, 'decrypt')
  await e2eeDecryptPreviews(S.chats)
  expect(tries).not.toHaveBeenCalled()
  for (const [key, shown] of [
    ['new', ['سلام', undefined]],
    ['old', ['سلام', 'پارسال']],
  ] as const) {
    keys.add(key)
    await openPreviews()
    expect(readable()).toEqual(shown)
  }
  expect(request).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
})
