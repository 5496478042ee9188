// How loud the microphone hears it.

const EVERY_MS = 90
/** A sample is a byte around this one. */
const SILENCE = 128

export interface Loudness {
  /** The loudest moment since the last call, 0 to 99. */
  peak: number
  /** The voice as the eye follows it, 0 to 1. */
  level: number
}

/** Tells of the loudness until it is stopped. A browser that can't measure it tells nothing. */
export function followLoudness(microphone: MediaStream, tell: (loudness: Loudness) => void): () => void {
  const sound = listen(microphone)
  if (!sound)
    return () => {
      /* nothing runs */
    }
  const { context, ear } = sound
  const bytes = new Uint8Array(ear.frequencyBinCount)
  let level = 0
  const timer = setInterval(() => {
    ear.getByteTimeDomainData(bytes)
    const swings = Array.from(bytes, byte => Math.abs(byte - SILENCE))
    const rms = Math.sqrt(swings.reduce((sum, swing) => sum + swing ** 2, 0) / swings.length)
    level = 0.55 * level + 0.45 * Math.min(1, rms / 40)
    tell({ peak: Math.min(99, Math.round(Math.max(...swings) / 1.28)), level })
  }, EVERY_MS)
  return () => {
    clearInterval(timer)
    if (context.state !== 'closed') void context.close()
  }
}

function listen(microphone: MediaStream): { context: AudioContext; ear: AnalyserNode } | null {
  let context: AudioContext | undefined
  try {
    context = contextFor(microphone)
    const ear = new AnalyserNode(context, { fftSize: 256 })
    context.createMediaStreamSource(microphone).connect(ear)
    if (context.state === 'suspended')
      context.resume().catch(() => {
        /* the note goes without its bars */
      })
    return { context, ear }
  } catch {
    // The note goes without its bars. A page gets only a few of these.
    void context?.close()
    return null
  }
}

/** Some browsers refuse a microphone that runs at another rate than the context. */
function contextFor(microphone: MediaStream): AudioContext {
  const { sampleRate } = microphone.getAudioTracks()[0]?.getSettings() ?? {}
  try {
    return new AudioContext(sampleRate ? { sampleRate } : {})
  } catch {
    return new AudioContext() /* not at that rate */
  }
}
