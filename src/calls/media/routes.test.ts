import { beforeEach, expect, test, vi } from 'vitest'
import './capture'
import { Call, join, resetCall, steps } from '../call'

const LABELS: Record<string, string> = {
  speaker: 'Speakerphone',
  earpiece: 'Headset earpiece',
  wired: 'Wired headset',
  usb: 'USB audio',
  bt: 'Bluetooth headset',
}
interface Track {
  kind: string
  input: string
  enabled: boolean
  readyState: string
  stop(): void
}
let inputs: string[], refused: string[], tracks: Track[]
const open = (): Track[] => tracks.filter(({ readyState }) => readyState === 'live')
const changed = (): boolean => navigator.mediaDevices.dispatchEvent(new Event('devicechange'))

class Stream {
  constructor(readonly own: Track[]) {}
  getTracks = (): Track[] => this.own
  getAudioTracks = (): Track[] => this.own.filter(({ kind }) => kind === 'audio')
  getVideoTracks = (): Track[] => this.own.filter(({ kind }) => kind === 'video')
  addTrack(track: Track): void {
    this.own.push(track)
  }
  removeTrack(track: Track): void {
    this.own.splice(this.own.indexOf(track), 1)
  }
}

const track = (kind: string, input: string): Track => {
  const one: Track = {
    kind,
    input,
    enabled: true,
    readyState: 'live',
    stop: () => {
      one.readyState = 'ended'
    },
  }
  tracks.push(one)
  return one
}

vi.hoisted(() => {
  Object.defineProperty(navigator, 'mediaDevices', { configurable: true, value: new EventTarget() })
})
Object.assign(navigator.mediaDevices, {
  enumerateDevices: async () => inputs.map(key => ({ kind: 'audioinput', deviceId: key, label: LABELS[key] ?? key })),
  getUserMedia: async ({ audio, video }: { audio?: true | { deviceId: { exact: string } }; video?: object }) => {
    if (video && refused.includes('camera')) throw Object.assign(new Error('no'), { name: 'NotAllowedError' })
    const input = typeof audio === 'object' ? audio.deviceId.exact : 'default'
    if (refused.includes(input)) throw new Error('no such input')
    // Older phones: one microphone for one app.
    expect(open().some(({ kind }) => kind === 'audio')).toBe(false)
    return new Stream([track('audio', input), ...(video ? [track('video', 'front')] : [])])
  },
})

beforeEach(() => {
  tracks = []
  refused = []
  resetCall()
  join(
    Object.fromEntries(
      ['setCallNote', 'updateSpeakerBtn', 'updateMuteBtn', 'updateCamBtn', 'syncNativeCall'].map(name => [
        name,
        vi.fn(),
      ]),
    ),
  )
})

test.each([
  ['a voice call', ['speaker', 'earpiece'], false, 'earpiece', 'earpiece'],
  ['a video call', ['speaker', 'earpiece'], true, 'speaker', 'default'],
  ['a headset, which Android takes by itself', ['speaker', 'earpiece', 'bt', 'usb'], false, 'usb', 'default'],
  ['inputs that are no ways', ['Microphone', 'earpiece'], false, '', 'default'],
])('where the sound of %s goes', async (_, known, video, route, input) => {
  inputs = known
  const media = await steps.getLocalMedia(video)
  expect([media.route, open().find(({ kind }) => kind === 'audio')!.input]).toEqual([route, input])
})

test('a video call without its camera: who dials has a voice call at the ear, who answers stays on the loudspeaker', async () => {
  inputs = ['speaker', 'earpiece']
  refused = ['camera']
  expect(await steps.getLocalMedia(true, { voiceWithoutCam: true })).toMatchObject({
    route: 'earpiece',
    camLost: { name: 'NotAllowedError' },
  })
  tracks.forEach(one => one.stop())
  expect(await steps.getLocalMedia(true)).toMatchObject({ route: 'speaker' })
})

test("the sound follows a headset, a muted call stays muted, and an input that won't open costs no microphone", async () => {
  inputs = ['speaker', 'earpiece']
  steps.useLocalMedia(await steps.getLocalMedia(false))
  const mic = (): Track => Call.local!.getAudioTracks()[0] as unknown as Track
  mic().enabled = false
  inputs = ['speaker', 'earpiece', 'wired']
  changed()
  await vi.waitFor(() => expect([Call.route, mic().input, mic().enabled]).toEqual(['wired', 'wired', false]))
  inputs = ['speaker', 'earpiece']
  changed()
  await vi.waitFor(() => expect(Call.route).toBe('earpiece'))
  refused = ['speaker']
  await steps.switchRoute()
  expect([mic().input, Call.route, open().length]).toEqual(['default', 'speaker', 1])
})

test('while the sound moves to another output, a new link still finds a place for our voice', async () => {
  inputs = ['speaker', 'earpiece']
  steps.useLocalMedia(await steps.getLocalMedia(false))
  const devices = navigator.mediaDevices
  const opening = devices.getUserMedia
  const places: number[] = []
  devices.getUserMedia = async wanted => {
    places.push(Call.local!.getAudioTracks().length)
    return opening(wanted)
  }
  try {
    await steps.switchRoute()
  } finally {
    devices.getUserMedia = opening
  }
  expect(places).toEqual([1])
})
