import { expect, test } from 'vitest'
import { isWebm, opusPackets } from './webm-packets'

type Part = number | string | Part[]
const bytes = (part: Part): number[] =>
  typeof part === 'number'
    ? [part]
    : typeof part === 'string'
      ? [...new TextEncoder().encode(part)]
      : part.flatMap(bytes)
/** An element with its length before what it holds. */
const element = (id: number[], ...held: Part[]): number[] => {
  const content = bytes(held)
  return [...id, 0x40 | (content.length >> 8), content.length & 255, ...content]
}
/** As recorders write them: they don't know yet how long it will be. */
const open = (id: number[], ...held: Part[]): number[] => [
  ...id,
  0x01,
  255,
  255,
  255,
  255,
  255,
  255,
  255,
  ...bytes(held),
]
const track = (number: number, codec: string): number[] =>
  element([0xae], element([0xd7], number), element([0x86], codec))
const block = (id: number, number: number, ...content: number[]): number[] =>
  element([id], 0x80 | number, 0, 0, 0, content)

const film = Uint8Array.from([
  ...element([0x1a, 0x45, 0xdf, 0xa3], 'webm'),
  ...open(
    [0x18, 0x53, 0x80, 0x67],
    element([0x16, 0x54, 0xae, 0x6b], track(1, 'V_VP8'), track(2, 'A_OPUS')),
    open([0x1f, 0x43, 0xb6, 0x75], block(0xa3, 1, 9, 9), block(0xa3, 2, 1, 2), element([0xa0], block(0xa1, 2, 3))),
    open([0x1f, 0x43, 0xb6, 0x75], block(0xa3, 2, 4, 5, 6)),
  ),
])

test('of a film only the sound is read, whatever a broken link has left of it', () => {
  const read = (file: Uint8Array): number[][] => [...opusPackets(file)].map(packet => [...packet])
  expect([isWebm(film), read(film)]).toEqual([true, [[1, 2], [3], [4, 5, 6]]])
  for (let end = 0; end < film.length; end++) expect(read(film.subarray(0, end)).length).toBeLessThanOrEqual(3)
  expect(read(new TextEncoder().encode('no film at all'))).toEqual([])
})
