// Makes the app's nine sounds from scratch, as small MP3 files in public/sounds.
//   node --import tsx scripts/sounds.ts      needs ffmpeg with libmp3lame
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'

const RATE = 44_100

/** A struck wooden bar: soft at the start, its overtones gone before the note. */
interface Note {
  at: number
  hertz: number
  rings: number
  level?: number
  glidesTo?: number
}
interface Piece {
  seconds: number
  peak: number
  notes: Note[]
}

const E5 = 659.26
const G5 = 783.99
const A5 = 880
const B5 = 987.77
const C6 = 1046.5
const D6 = 1174.66
const E6 = 1318.51
const G6 = 1567.98

/** Rises, answers itself, then rests: a period of four seconds that closes on silence. */
const ringing: Note[] = [
  [0, E5],
  [0.16, A5],
  [0.32, B5],
  [0.48, E6],
  [0.8, D6],
  [0.96, B5],
  [1.28, E5],
  [1.44, A5],
  [1.6, B5],
  [1.76, G6],
  [2.08, E6],
  [2.24, B5],
].map(([at, hertz]) => ({ at: at!, hertz: hertz!, rings: 0.3 }))

const PIECES: Record<string, Piece> = {
  sent: {
    seconds: 0.2,
    peak: 0.3,
    notes: [
      { at: 0, hertz: G5, rings: 0.035 },
      { at: 0.045, hertz: D6, rings: 0.045 },
    ],
  },
  received: {
    seconds: 0.5,
    peak: 0.42,
    notes: [
      { at: 0, hertz: B5, rings: 0.09 },
      { at: 0.1, hertz: E6, rings: 0.12 },
    ],
  },
  reaction: { seconds: 0.18, peak: 0.3, notes: [{ at: 0, hertz: 620, glidesTo: C6, rings: 0.04 }] },
  recStart: { seconds: 0.18, peak: 0.28, notes: [{ at: 0, hertz: A5, rings: 0.04 }] },
  recStop: {
    seconds: 0.25,
    peak: 0.28,
    notes: [
      { at: 0, hertz: A5, rings: 0.035 },
      { at: 0.07, hertz: E5, rings: 0.045 },
    ],
  },
  connect: {
    seconds: 0.7,
    peak: 0.42,
    notes: [
      { at: 0, hertz: E5, rings: 0.13 },
      { at: 0.11, hertz: A5, rings: 0.13 },
      { at: 0.22, hertz: E6, rings: 0.14 },
    ],
  },
  end: {
    seconds: 0.7,
    peak: 0.4,
    notes: [
      { at: 0, hertz: A5, rings: 0.12 },
      { at: 0.13, hertz: E5, rings: 0.12 },
      { at: 0.26, hertz: E5 / 2, rings: 0.13 },
    ],
  },
  ringIn: { seconds: 4, peak: 0.7, notes: ringing },
}

function strike(samples: Float64Array, { at, hertz, rings, level = 1, glidesTo = hertz }: Note): void {
  const start = Math.round(at * RATE)
  let phase = 0
  for (let i = start; i < samples.length; i++) {
    const t = (i - start) / RATE
    phase += (2 * Math.PI * (glidesTo + (hertz - glidesTo) * Math.exp(-t / 0.03))) / RATE
    const attack = Math.min(1, t / 0.004)
    samples[i]! +=
      level *
      attack *
      (Math.sin(phase) * Math.exp(-t / rings) + 0.22 * Math.sin(4 * phase) * Math.exp(-t / (rings / 6)))
  }
}

/** Sixteen-bit sound at the asked level, led to silence at its end so that a loop has no click. */
function render({ seconds, peak, notes }: Piece): Buffer {
  const samples = new Float64Array(Math.round(seconds * RATE))
  for (const note of notes) strike(samples, note)
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  const fade = RATE * 0.02
  return Buffer.from(
    Int16Array.from(samples, (sample, i) =>
      Math.round((sample / loudest) * peak * 32_767 * Math.min(1, (samples.length - i) / fade)),
    ).buffer,
  )
}

/** The ringback that a caller knows from the telephone: one second in four. */
function ringback(): Buffer {
  const samples = new Int16Array(4 * RATE)
  for (let i = 0; i < RATE; i++) {
    const edge = Math.min(1, i / (RATE * 0.02), (RATE - i) / (RATE * 0.02))
    samples[i] = Math.round(Math.sin((2 * Math.PI * 425 * i) / RATE) * 0.2 * 32_767 * edge)
  }
  return Buffer.from(samples.buffer)
}

mkdirSync('public/sounds', { recursive: true })
const pieces = Object.entries(PIECES).map(([name, piece]) => [name, render(piece)] as const)
for (const [name, sound] of [...pieces, ['ringOut', ringback()] as const]) {
  execFileSync(
    'ffmpeg',
    [
      '-v',
      'error',
      '-y',
      '-f',
      's16le',
      '-ar',
      `${RATE}`,
      '-ac',
      '1',
      '-i',
      '-',
      '-c:a',
      'libmp3lame',
      '-b:a',
      '48k',
      '-bitexact',
      `public/sounds/${name}.mp3`,
    ],
    { input: sound },
  )
}
