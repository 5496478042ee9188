// Small real files for the demo world, made when it is first filled: landscapes, murmured voice notes, a tune.
import { deflateSync, gzipSync } from 'node:zlib'

/**
 * Rounds to a whole number that fits a byte. Both the pixels and the sound samples go through it.
 */
const clamp = (value: number): number => Math.max(0, Math.min(255, Math.round(value)))
type Colour = readonly [number, number, number]
/**
 * A `part` of 0 gives `one` and 1 gives `other`; half way from 54 to 250 is 152.
 */
const mix = (one: Colour, other: Colour, part: number): Colour =>
  one.map((value, index) => value + (other[index]! - value) * part) as unknown as Colour

/** Every gzip file ends with it; Node.js offers it by itself only in later versions. */
const checksum = (body: Buffer): number => gzipSync(body).subarray(-8).readUInt32LE()

/**
 * A PNG chunk: length, type, data, checksum. The length counts the data alone, while the checksum
 * covers the type as well.
 */
function chunk(type: string, data: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length)
  frame.writeUInt32BE(checksum(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}

/** Of three parts a pixel, or of four: then the last one says how much it covers. */
function png(
  width: number,
  height: number,
  colourAt: (x: number, y: number) => readonly number[],
  parts: 3 | 4 = 3,
): Buffer {
  // Each row starts with one byte that names its filter, so 480 pixels of three parts take 1441
  // bytes.
  const rows = Buffer.alloc(height * (1 + width * parts))
  let at = 0
  for (let y = 0; y < height; y++) {
    // Each pixel as the difference from its neighbour, which packs far better.
    rows[at++] = 1
    // Starts anew in each row, as the filter takes the pixel left of the first one to be zero.
    let before: readonly number[] = [0, 0, 0, 0]
    for (let x = 0; x < width; x++) {
      const colour = colourAt(x, y).map(clamp)
      // A negative difference wraps round in the byte: 10 after 20 is stored as 246, and the
      // reader's sum wraps back to 10.
      for (let part = 0; part < parts; part++) rows[at++] = colour[part]! - before[part]!
      before = colour
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  // Eight bits a part, then the colour type: 6 with coverage, 2 without. The three bytes after
  // them stay zero.
  header.set([8, parts === 4 ? 6 : 2], 8)
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', new Uint8Array()),
  ])
}

/**
 * The sky goes from its top downwards, the land from the farthest ridge to the nearest, and the
 * sun's place is in shares of width and height.
 */
const SCENES = {
  dawn: {
    sky: [
      [54, 66, 120],
      [250, 186, 140],
    ],
    land: [
      [128, 108, 150],
      [34, 36, 68],
    ],
    sun: [0.7, 0.52],
  },
  noon: {
    sky: [
      [72, 140, 205],
      [214, 234, 244],
    ],
    land: [
      [146, 178, 190],
      [44, 92, 80],
    ],
    sun: [0.25, 0.2],
  },
  dusk: {
    sky: [
      [34, 32, 76],
      [232, 112, 96],
    ],
    land: [
      [120, 62, 104],
      [22, 18, 42],
    ],
    sun: [0.4, 0.6],
  },
  snow: {
    sky: [
      [126, 158, 190],
      [236, 240, 246],
    ],
    land: [
      [206, 218, 230],
      [92, 118, 146],
    ],
    sun: [0.8, 0.25],
  },
} satisfies Record<string, { sky: [Colour, Colour]; land: [Colour, Colour]; sun: [number, number] }>
export type Scene = keyof typeof SCENES

/** Mountains behind mountains under a low sun. */
export function landscape(scene: Scene, width = 480, height = 360): Buffer {
  const { sky, land, sun } = SCENES[scene]
  const ridge = (layer: number, x: number): number => {
    // The scene's name shifts the waves, so each has its own mountains and the same ones every
    // time. Two names with equal length and second letter would share their outlines.
    const far = (x / width) * 6 + layer * 9.7 + scene.length * scene.charCodeAt(1)
    return (
      height *
      (0.5 +
        layer * 0.12 -
        0.09 * Math.sin(far) -
        0.05 * Math.sin(far * 2.3 + layer) -
        0.018 * Math.sin(far * 7.1) -
        0.007 * Math.sin(far * 17))
    )
  }
  // Worked out once for each column, not again for each pixel.
  const ridges = [0, 1, 2, 3].map(layer => Array.from({ length: width }, (_, x) => ridge(layer, x)))
  return png(width, height, (x, y) => {
    // The last match is the nearest ridge that reaches above this pixel, and it hides those behind
    // it; -1 means sky.
    const layer = ridges.findLastIndex(tops => y > tops[x]!)
    if (layer >= 0) return mix(land[0], land[1], layer / 3)
    // Both distances are in pixels and divided by the height, which keeps the sun round in a wide
    // picture.
    const away = Math.hypot(x - sun[0] * width, y - sun[1] * height) / height
    const air = mix(sky[0], sky[1], Math.min(1, (y / height) * 1.7))
    return away < 0.07 ? [255, 246, 220] : mix(air, [255, 236, 200], Math.max(0, 0.5 - away))
  })
}

/** What a finger draws over a video: a wavy line, and nothing around it. */
export function penStroke(): Buffer {
  const width = 180
  const height = 320
  return png(
    width,
    height,
    (x, y) => {
      const away = Math.abs(y - height * (0.87 + 0.02 * Math.sin(x / 11)))
      // Fully covered up to 3 pixels from the line, then fading out: at 3.5 the coverage is 128 of
      // 255.
      return x > width * 0.2 && x < width * 0.8 && away < 4 ? [255, 214, 0, 255 * Math.min(1, 4 - away)] : [0, 0, 0, 0]
    },
    4,
  )
}

/**
 * Samples a second; at one byte a sample also the bytes a second, so the header below has it
 * twice.
 */
const RATE = 8000

function wave(seconds: number, levelAt: (time: number) => number): Buffer {
  const samples = Math.round(seconds * RATE)
  const file = Buffer.alloc(44 + samples)
  file.write('RIFF', 0)
  // The size of all that follows this field: the whole file of 44 + samples, less the first 8
  // bytes.
  file.writeUInt32LE(36 + samples, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(RATE, 24)
  file.writeUInt32LE(RATE, 28)
  file.writeUInt16LE(1, 32)
  file.writeUInt16LE(8, 34)
  file.write('data', 36)
  file.writeUInt32LE(samples, 40)
  // In 8-bit WAV silence is 128, so levels from -1 to 1 become 8 to 248.
  for (let sample = 0; sample < samples; sample++) file[44 + sample] = clamp(128 + 120 * levelAt(sample / RATE))
  return file
}

/** Rises and falls like somebody talking. */
const loudness = (time: number): number =>
  Math.max(0, Math.sin(time * 9) * 0.5 + Math.sin(time * 2.1) * 0.35 + 0.3) * Math.min(1, time * 4)

export function murmur(seconds: number): Buffer {
  return wave(seconds, time => {
    const voice = 2 * Math.PI * time * 128 + 2 * Math.sin(time * 5)
    return loudness(time) * 0.5 * (Math.sin(voice) + 0.5 * Math.sin(voice * 2) + 0.3 * Math.sin(voice * 5))
  })
}
/** Its heights, as the recorder draws them. */
export function barsOf(seconds: number): string {
  // The loudness in the middle of each of 36 equal slices, by the same curve as `murmur`, so the
  // bars fit a note of the same length. Silence still gives a bar of 8.
  return JSON.stringify(
    Array.from({ length: 36 }, (_, bar) => Math.min(99, Math.round(8 + 80 * loudness(((bar + 0.5) * seconds) / 36)))),
  )
}

export function tune(): Buffer {
  const notes = [0, 3, 5, 7, 10, 7, 5, 3, 0, -2, 0, 3, 5, 3, 0, 0]
  return wave(notes.length * 0.4, time => {
    const note = Math.floor(time / 0.4)
    const since = time - note * 0.4
    // The notes are semitones from 330 Hz: 3 gives about 392 Hz, and 12 would double it. Each is
    // struck anew and fades to about a seventh within its 0.4 seconds.
    return 0.6 * Math.exp(-since * 5) * Math.sin(2 * Math.PI * 330 * 2 ** (notes[note]! / 12) * time)
  })
}
