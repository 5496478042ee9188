// Reads the sound out of a WebM file, as browsers record it: elements within elements, each with its number and its length.

const TRACK_NUMBER = 0xd7
const CODEC = 0x86
const SIMPLE_BLOCK = 0xa3
const BLOCK = 0xa1
/** Segment, cluster, block group, tracks, track: what matters lies inside. */
const ENTERED = new Set([0x18538067, 0x1f43b675, 0xa0, 0x1654ae6b, 0xae])
/** After its track's number a block has its time and its flags. */
const BLOCK_HEAD = 3

export function isWebm(bytes: Uint8Array): boolean {
  return [0x1a, 0x45, 0xdf, 0xa3].every((byte, at) => bytes[at] === byte)
}

/** The Opus packets in their order; none for a file that holds other sound. */
export function* opusPackets(file: Uint8Array): Generator<Uint8Array> {
  let at = 0
  let entry = 0
  let sound: number | undefined
  // The zeros before a number's first bit tell how long it is.
  const width = (): number => Math.clz32(file[at]!) - 23
  const number = (marked: boolean): number => {
    const end = at + width()
    let value = marked ? file[at]! : file[at]! & (0xff >> width())
    while (++at < end) value = value * 256 + file[at]!
    return value
  }
  while (at < file.length && file[at]) {
    const element = number(true)
    const length = number(false)
    if (ENTERED.has(element)) continue
    const end = at + length
    if (element === TRACK_NUMBER) entry = file[at]!
    else if (element === CODEC && String.fromCharCode(...file.subarray(at, end)) === 'A_OPUS') sound = entry
    else if ((element === SIMPLE_BLOCK || element === BLOCK) && number(false) === sound)
      yield file.subarray(at + BLOCK_HEAD, end)
    at = end
  }
}
