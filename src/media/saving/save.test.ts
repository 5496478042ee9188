import { beforeEach, expect, test, vi } from 'vitest'
import { saveToDevice } from './save'

let onIphone = true
vi.mock('../../core/frame/platform', () => ({
  get IS_IOS() {
    return onIphone
  },
}))

const links: string[] = []
beforeEach(() => {
  links.length = 0
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    links.push(this.download)
  })
})

const refusing = (name: string) => vi.fn().mockRejectedValue(new DOMException('', name))

test.each([
  ['an iPhone shares it', vi.fn().mockResolvedValue(undefined), 'ذخیره شد ✅', []],
  ['who closes the share sheet wants no file either', refusing('AbortError'), '', []],
  ['a tap that was too long ago', refusing('NotAllowedError'), 'ذخیره شد ✅', ['a.jpg']],
])('%s', async (_, share, told, saved) => {
  Object.assign(navigator, { canShare: () => true, share })
  expect(await saveToDevice(new Blob(['x']), 'a.jpg')).toBe(told)
  expect(links).toEqual(saved)
  expect((share.mock.calls[0]![0] as ShareData).files![0]!.type).toBe('image/jpeg')
})

test('elsewhere it is downloaded: that share sheet has no place on the device', async () => {
  onIphone = false
  Object.assign(navigator, { canShare: () => true, share: refusing('AbortError') })
  expect(await saveToDevice(new Blob(['x']), 'a.jpg')).toBe('ذخیره شد ✅')
  expect(links).toEqual(['a.jpg'])
})
