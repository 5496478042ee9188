import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { Explained } from '../../core/failures'
import { element, html } from '../../core/markup'
import { downloadFile } from './save-document'
import { openChatWith, photo, sealed } from '../viewing/viewing.fixture'

const drawCard = (): HTMLElement =>
  element(html`
    <button class="file" data-file="1">
      <span class="file-mark">PDF</span>
      <span>گزارش.pdf</span>
    </button>
  `)
const thread = element(html`
  <div id="messages"></div>
`)

/** How the file comes, step by step. */
let progress: (percent: number) => void,
  signal: AbortSignal,
  arrive: (file: Blob) => void,
  fail: (reason: Error) => void

beforeEach(() => {
  openChatWith(photo(1, { type: 'file', file_name: 'گزارش.pdf', ...sealed }))
  app.e2eeMediaBlob = (_: Message, onProgress, stop) =>
    new Promise((resolve, reject) => {
      progress = onProgress!
      signal = stop!
      arrive = resolve
      fail = reject
      signal.onabort = () => reject(signal.reason as Error)
    })
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  document.body.append(thread)
  thread.replaceChildren(drawCard())
})
afterEach(() => $('.toast')?.remove())

test('a cancelled file leaves no word and gives its card back', async () => {
  const card = $('.file')!
  const coming = downloadFile(1, card)
  expect([card.isConnected, !!$('.file .xfer')]).toEqual([false, true])
  $('.file .xf-btn')!.click()
  await coming
  expect([signal.aborted, card.isConnected, $('.toast')]).toEqual([true, true, null])
})

test('a row drawn again meanwhile shows the ring again, and one tap more starts nothing', async () => {
  const coming = downloadFile(1, $('.file')!)
  const fresh = drawCard()
  thread.replaceChildren(fresh)
  const first = progress
  await downloadFile(1, fresh)
  expect(progress).toBe(first)
  progress(50)
  expect([fresh.isConnected, !!$('.file .xfer')]).toEqual([false, true])
  arrive(new Blob(['x']))
  await coming
  expect([fresh.isConnected, $('.toast')!.textContent]).toEqual([true, 'ذخیره شد'])
})

test.each([
  [new Error('Failed to fetch'), 'دانلود ناموفق بود'],
  [new Explained('حافظهٔ گوشی پر است'), 'حافظهٔ گوشی پر است'],
])('%s', async (reason, said) => {
  const coming = downloadFile(1, $('.file')!)
  fail(reason)
  await coming
  expect($('.toast')!.textContent).toBe(said)
})
