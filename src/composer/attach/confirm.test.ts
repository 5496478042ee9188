import { beforeEach, expect, test, vi } from 'vitest'
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { overlay } from '../../core/frame/layers'
import { S } from '../../core/state'
import { toastText } from '../composer.fixture'
import { confirmMediaBatch } from './confirm-batch'
import { confirmMedia } from './confirm-media'
import { applyUploadMax } from '../upload/upload-limit'
import { play } from '../../../tests/helpers/others'

const { sendFile } = vi.hoisted(() => ({ sendFile: vi.fn() }))
vi.mock('../upload/file-send', () => ({ sendFile }))

const chat = { id: 3, type: 'private' } as Chat
const file = (name: string, type = '', content = 'x'): File => new File([content], name, { type })
const empty = file('خالی.txt', '', '')
const huge = Object.defineProperty(file('huge.mp4'), 'size', { value: 20 * 1_048_576 })
type Sent = [File, object, Chat, { album: number; caption?: string }]
const count = (): number => $$('.send-grid > div').length

beforeEach(() => {
  document.body.replaceChildren()
  sendFile.mockReset()
  applyUploadMax(20)
  S.activeChat = chat
  play(app, {
    E2EE_REQUIRED: () => true,
    E2EE_BODY_MAX: 12_000,
    sealedLen: (text: string) => text.length,
    isSecret: () => false,
  })
})

test.each<[what: string, files: File[], says: string, shown: number]>([
  ['too many', Array.from({ length: 25 }, (_, at) => file(`${at}`)), 'هر بار حداکثر ۲۰ مورد فرستاده می‌شود', 20],
  [
    'a huge and an empty one',
    [file('a'), huge, empty, file('b')],
    '۱ فایل از حدِ مجاز بزرگ‌تر بود و کنار گذاشته شد · ۱ فایل خالی بود و کنار گذاشته شد',
    2,
  ],
  ['only huge ones', [huge, huge], 'حجم فایل بیش از حد مجاز است — حداکثر ۲۰ مگابایت', 0],
  ['only empty ones', [empty, empty], 'این فایل خالی است و فرستاده نمی‌شود', 0],
])('%s: said, and the others go on', (_, files, says, shown) => {
  confirmMediaBatch(files)
  expect([toastText(), count()]).toEqual([says, shown])
})

test.each([
  [empty, 'خالی'],
  [huge, 'مجاز'],
])('one bad file alone opens nothing', (bad, says) => {
  confirmMedia(bad)
  expect([toastText().includes(says), $('.sheet, #mcOv')]).toEqual([true, null])
})

test.each([
  [false, 'باز نشد؛ به‌صورت فایل می‌رود'],
  [true, undefined],
])('a film that fails is offered as a file, unless it was closed: %s', (closed, says) => {
  confirmMedia(file('سفر.mp4', 'video/mp4'))
  const player = $('#mcOv video')!
  if (closed) $('#mcOv [data-close]')!.click()
  player.dispatchEvent(new Event('error'))
  expect($('.sheet small')?.textContent).toBe(says)
})

test('what is taken out doesn’t go; a caption that can’t be sealed stays in the sheet', async () => {
  confirmMediaBatch([file('a'), file('b'), file('c')])
  $$('[data-drop]')[1]!.click()
  expect($('.sheet h2')!.textContent).toBe('ارسالِ ۲ مورد')
  const words = $<HTMLTextAreaElement>('.sheet textarea')!
  words.value = 'آ'.repeat(12_000)
  $('[data-send]')!.click()
  expect([toastText().includes('توضیح خیلی طولانی است'), count()]).toEqual([true, 2])
  words.value = 'سفر'
  $('[data-send]')!.click()
  await vi.waitFor(() => expect(sendFile).toHaveBeenCalledTimes(2))
  const [[a, , , first], [c, , , last]] = sendFile.mock.calls as unknown as Sent[] & [Sent, Sent]
  expect([a!.name, first.caption, c!.name, last.caption, last.album === first.album]).toEqual([
    'a',
    undefined,
    'c',
    'سفر',
    true,
  ])
})

test.each([
  ['a photo', () => confirmMedia(file('a.jpg', 'image/jpeg'))],
  ['a document', () => confirmMedia(file('a.pdf'))],
  ['several', () => confirmMediaBatch([file('a'), file('b')])],
])('Back asks before it drops the caption of %s', async (_, open) => {
  open()
  const back = overlay('#mcOv, .sheet-overlay').close
  const words = $<HTMLTextAreaElement>('textarea')!
  words.value = 'سفر'
  for (const [answer, stays] of [
    ['no', true],
    ['yes', false],
  ] as const) {
    back()
    $(`.ui-confirm [data-${answer}]`)!.click()
    await vi.waitFor(() => expect(!!$('#mcOv:not(.leaving), .sheet-overlay')).toBe(stays))
  }
  open()
  back()
  await vi.waitFor(() => expect($('#mcOv:not(.leaving), .sheet-overlay, .ui-confirm')).toBeNull())
})

test.each([
  ['a photo', () => confirmMedia(file('a.jpg', 'image/jpeg'))],
  ['a document', () => confirmMedia(file('a.pdf'))],
  ['several', () => confirmMediaBatch([file('a'), file('b')])],
])(
  'at a desk the caption of %s is typed at once, and Enter sends; on a touch screen it waits for a tap',
  async (_, open) => {
    const points = vi.spyOn(navigator, 'maxTouchPoints', 'get')
    for (const touch of [true, false]) {
      points.mockReturnValue(touch ? 5 : 0)
      open()
      const words = $<HTMLTextAreaElement>('textarea')!
      expect(document.activeElement === words).toBe(!touch)
      words.value = 'سفر'
      for (const shiftKey of [true, false])
        words.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', shiftKey, bubbles: true, cancelable: true }))
      await vi.waitFor(() => expect(sendFile.mock.calls.length > 0).toBe(!touch))
    }
    expect(JSON.stringify(sendFile.mock.calls)).toContain('سفر')
    expect(new Set(sendFile.mock.calls.map(([sent]) => (sent as File).name)).size).toBe(sendFile.mock.calls.length)
  },
)
