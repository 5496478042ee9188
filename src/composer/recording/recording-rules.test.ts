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
  [{ locked: true, elapsed: 0.1, system: false }, 'keep'],
  [{ locked: false, elapsed: 5, system: true }, 'lock'],
  [{ locked: false, elapsed: 0.69, system: false }, 'discard'],
  [{ locked: false, elapsed: 0.7, system: false }, 'send'],
])('a finger that leaves: %o → %s', (hold, what) => expect(recRelease(hold)).toBe(what))

test('a long note’s bars show its loudest moments, a short one’s all of them', () => {
  expect(resampleWf([3, 41, 99])).toEqual([3, 41, 99])
  const samples = Array.from({ length: 700 }, () => 1)
  samples[350] = 80
  samples[699] = 70
  const bars = resampleWf(samples)
  expect([bars.length, bars.indexOf(80), bars.at(-1), bars.filter(bar => bar === 1).length]).toEqual([36, 17, 70, 33])
})

const AAC = 'audio/mp4;codecs=mp4a.40.2'
const H264 = 'video/mp4;codecs=avc1,mp4a.40.2'
const OPUS = 'audio/webm;codecs=opus'
const VP8 = 'video/webm;codecs=vp8,opus'

test.each([
  ['an iPhone', [AAC, 'audio/mp4', H264, 'video/mp4'], `${AAC} m4a`, `${H264} mp4`],
  ['an Android phone with AAC', [AAC, 'audio/mp4', OPUS, H264, VP8], `${AAC} m4a`, `${H264} mp4`],
  ['one whose MP4 holds other sound', ['audio/mp4', OPUS, 'video/mp4', VP8], `${OPUS} webm`, `${VP8} webm`],
  ['one that only knows MP4', ['audio/mp4', 'video/mp4'], 'audio/mp4 m4a', 'video/mp4 mp4'],
  ['one that only knows Ogg', ['audio/ogg;codecs=opus'], 'audio/ogg;codecs=opus ogg', ' webm'],
  ['one that can’t say', [], ' webm', ' webm'],
])('what %s records', (_, known: string[], sound, video) => {
  const supports = (mime: string): boolean => known.includes(mime)
  const named = ({ mime, ext }: { mime: string; ext: string }): string => `${mime} ${ext}`
  expect([named(pickAudioFormat(supports)), named(pickVideoFormat(supports))]).toEqual([sound, video])
})
