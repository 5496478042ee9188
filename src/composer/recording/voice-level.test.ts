import { afterEach, expect, test, vi } from 'vitest'
import { followLoudness } from './voice-level'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('a browser that can’t listen to this microphone gets its sound system back', () => {
  const close = vi.fn()
  vi.stubGlobal(
    'AnalyserNode',
    class {
      /* hears nothing */
    },
  )
  vi.stubGlobal(
    'AudioContext',
    class {
      close = close
      createMediaStreamSource(): never {
        throw new DOMException('another rate', 'NotSupportedError')
      }
    },
  )
  followLoudness({ getAudioTracks: () => [] } as unknown as MediaStream, () => {
    throw new Error('nothing can be heard')
  })()
  expect(close).toHaveBeenCalledOnce()
})
