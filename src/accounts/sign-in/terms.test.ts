import { beforeEach, expect, test, vi } from 'vitest'
import { $ } from '../../core/dom'
import { S } from '../../core/state'
import { fakeServer } from '../keys/server.fixture'
import { mdLite } from '../../core/ui/md-lite'
import { termsSheet } from './terms'

test.each([
  ['# <b>\nx', '<h3>&lt;b&gt;</h3><br>x'],
  ['#no # no', '#no # no'],
  ['a **b** * **c**', 'a <b>b</b> * <b>c</b>'],
  ['** **', '<b> </b>'],
  ['**a\nb**', '**a<br>b**'],
  [undefined, ''],
])('%j becomes %j', (text, markup) => {
  expect(mdLite(text).text).toBe(markup)
})

beforeEach(() => {
  delete S._terms
})

test('the terms can be read without the server, which may have newer ones', async () => {
  const shown = (): string => $('.terms-text')!.textContent
  let asked = fakeServer({})
  termsSheet()
  expect(shown()).toContain('حریمِ خصوصی')
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  asked = fakeServer({ '/shop/info': { terms: ' ours ' } })
  termsSheet()
  await vi.waitFor(() => expect(shown()).toBe('ours'))
  termsSheet()
  expect([shown(), asked.length]).toEqual(['ours', 1])
})
