// How large an uploaded picture becomes once somebody's phone draws it: a file of 200 bytes may claim more than its memory.
import { Refusal } from './api'
import { isPlain } from './plain'

const MOST_PIXELS = 4096 * 4096

/** Its sides stand behind whatever a camera has written into it. */
function ofJpeg(bytes: Buffer): number {
  for (let at = 2; at > 1; at = bytes.indexOf(0xff, at)) {
    const marker = bytes[at + 1]!
    if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker))
      return bytes.readUInt16BE(at + 5) * bytes.readUInt16BE(at + 7)
    at += marker === 0xff ? 1 : marker < 2 ? 2 : 2 + bytes.readUInt16BE(at + 2)
  }
  return 0
}

/** Its first frame may be larger than the whole calls itself. */
function ofGif(bytes: Buffer): number {
  let at = 13 + (bytes[10]! & 0x80 ? 3 << ((bytes[10]! & 7) + 1) : 0)
  while (bytes[at] === 0x21) {
    for (at += 2; bytes[at]; at += 1 + bytes[at]!);
    at++
  }
  const side = (own: number, frame: number): number =>
    Math.max(
      bytes.readUInt16LE(own),
      bytes[at] === 0x2c ? bytes.readUInt16LE(at + frame) + bytes.readUInt16LE(at + frame + 4) : 0,
    )
  return side(6, 1) * side(8, 3)
}

function ofWebp(bytes: Buffer): number {
  const kind = bytes.toString('latin1', 12, 16)
  if (kind === 'VP8X') return (1 + bytes.readUIntLE(24, 3)) * (1 + bytes.readUIntLE(27, 3))
  const sides = kind === 'VP8L' ? bytes.readUInt32LE(21) : 0
  return sides
    ? (1 + (sides & 0x3fff)) * (1 + ((sides >>> 14) & 0x3fff))
    : (bytes.readUInt16LE(26) & 0x3fff) * (bytes.readUInt16LE(28) & 0x3fff)
}

/** HEIC and AVIF name the sides of each of their parts. */
function ofBoxes(bytes: Buffer): number {
  let most = 0
  for (let at = bytes.indexOf('ispe'); at > 0; at = bytes.indexOf('ispe', at + 4))
    most = Math.max(most, bytes.readUInt32BE(at + 8) * bytes.readUInt32BE(at + 12))
  return most
}

const KINDS: [begins: RegExp, pixels: (bytes: Buffer) => number][] = [
  [/^\xff\xd8/, ofJpeg],
  [/^\x89PNG/, bytes => bytes.readUInt32BE(16) * bytes.readUInt32BE(20)],
  [/^GIF8/, ofGif],
  [/^RIFF....WEBP/s, ofWebp],
  [/^BM/, bytes => Math.abs(bytes.readInt32LE(18) * bytes.readInt32LE(22))],
  [/^....ftyp(hei|hev|mif|msf|avi)/s, ofBoxes],
]

function pixelsOf(bytes: Buffer): number {
  const begins = bytes.toString('latin1', 0, 16)
  try {
    return KINDS.find(([sign]) => sign.test(begins))?.[1](bytes) ?? 0
  } catch {
    return 0 /* it breaks off before it tells */
  }
}

export function refuseHuge(bytes: Buffer): void {
  if (!isPlain && pixelsOf(bytes) > MOST_PIXELS) throw new Refusal('ابعادِ این عکس بیش از حد بزرگ است', 413)
}
