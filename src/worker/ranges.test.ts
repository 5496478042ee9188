import { expect, test } from 'vitest'
import { rangeOf } from './ranges'

const bytes = Uint8Array.from({ length: 1000 }, (_, at) => at % 251)
const stored = (size: number): Response =>
  new Response(bytes.slice(0, size), { headers: { 'content-type': 'video/mp4' } })

test.each([
  ['bytes=0-', 1000, 0, 999],
  ['bytes=200-5000', 1000, 200, 999],
  ['bytes=10-10', 1000, 10, 10],
  ['bytes=-500', 300, 0, 299],
  [' bytes=-100 ', 1000, 900, 999],
])('%s of %i bytes gives %i to %i', async (header, size, first, last) => {
  const part = await rangeOf(stored(size), header)
  expect(part.status).toBe(206)
  expect(part.headers.get('content-range')).toBe(`bytes ${first}-${last}/${size}`)
  expect(part.headers.get('content-type')).toBe('video/mp4')
  expect(new Uint8Array(await part.arrayBuffer())).toEqual(bytes.slice(first, last + 1))
})

test.each(['bytes=1000-', 'bytes=-0', 'bytes=5-2'])('%s can not be had', async header => {
  const answer = await rangeOf(stored(1000), header)
  expect([answer.status, answer.headers.get('content-range')]).toEqual([416, 'bytes */1000'])
})

test.each([null, 'bytes=', 'bytes=-', 'bytes=0-99,200-299', 'items=0-5'])('%s leaves the file whole', async header => {
  const whole = stored(1000)
  expect(await rangeOf(whole, header)).toBe(whole)
})
