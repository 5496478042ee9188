import { expect, test } from 'vitest'
import { pickAudioFormat, pickVideoFormat } from './recording-formats'
import { recRelease, recSlide, resampleWf } from './recording-rules'

test.each([
  ['right, right to left', 90, 0, true, 'cancel'],
  ['left, right to left', -90, 0, true, 'nothing'],
  ['left, left to right', -90, 0, false, 'cancel'],
  ['right, left to right', 90, 0, false, 'nothing'],
  ['not far enough', 89, 69, true, 'nothing'],
  ['up', 0, 70, true, 'lock'],
  ['up and aside at once', 95, 80, true, 'cancel'],
  ['down', 0, -200, true, 'nothing'],
])('a finger that slides %s', (_, dx, dy, rtl, what) => {
  const { cancelling, locked } = recSlide(dx, dy, rtl)
  expect(cancelling ? 'cancel' : locked ? 'lock' : 'nothing').toBe(what)
})

test.each([
  [{ locked: true, elapsed: .1, system: false }, 'keep'],
  [{ locked: false, elapsed: 5, system: true }, 'lock'],
  [{ locked: false, elapsed: .69, system: false }, 'discard'],
  [{ locked: false, elapsed: .7, system: false }, 'send'],
])('a finger that leaves: %o → %s', (hold, what) => expect(recRelease(hold)).toBe(what))

test('a long note’s bars show its loudest moments, a short one’s all of them', () => {
  expect(resampleWf([3, 41, 99])).toEqual([3, 41, 99])
  const samples = Array.from({ length: 700 }, () => 1)
  samples[350] = 80
  samples[699] = 70
  const bars = resampleWf(samples)
  expect([bars.length, bars.indexOf(80), bars.at(-1), bars.filter(bar => bar === 1).length]).toEqual([36, 17, 70, 33])
})

const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Mobile/15E148 Safari/604.1'
const ANDROID = 'Mozilla/5.0 (Linux; Android 14; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/124.0 Mobile Safari/537.36'
const FIREFOX = 'Mozilla/5.0 (X11; Linux x86_64; rv:125.0) Gecko/20100101 Firefox/125.0'
const any = (): boolean => true

test.each([
  ['an iPhone', IPHONE, any, 'audio/mp4;codecs=mp4a.40.2 m4a', 'video/mp4;codecs=avc1,mp4a.40.2 mp4'],
  ['an Android phone', ANDROID, any, 'audio/webm;codecs=opus webm', 'video/webm;codecs=vp8,opus webm'],
  ['a browser that only knows MP4', ANDROID, (mime: string) => /^\w+\/mp4$/.test(mime), 'audio/mp4 m4a', 'video/mp4 mp4'],
  ['one that only knows Ogg', FIREFOX, (mime: string) => mime.includes('ogg'), 'audio/ogg;codecs=opus ogg', ' webm'],
  ['one that can’t say', IPHONE, () => false, ' webm', ' webm'],
])('what %s records', (_, agent, supports, sound, video) => {
  const named = ({ mime, ext }: { mime: string; ext: string }): string => `${mime} ${ext}`
  expect([named(pickAudioFormat(agent, supports)), named(pickVideoFormat(agent, supports))]).toEqual([sound, video])
})
