// The page's two recorders as the rest of the app knows them: one at a time owns the microphone.

export interface Recorder {
  /** Something is being recorded, or waits on the screen to be sent. */
  active: boolean
  /** Sound or picture is being taken now: not while it opens or pauses. */
  recording: boolean
  /** Nothing is being taken, and what was recorded is kept on this device. */
  kept: boolean
  /** The held finger moved. */
  move(x: number, y: number): void
  /** The finger was lifted, or the system took the touch away. */
  release(system: boolean): void
  /** Whether the recording goes on without a finger on the button. */
  locked(): boolean
  /** Seconds recorded. */
  elapsed(): number
  /** Ends it; what was recorded is thrown away. */
  cancel(): void
  /** Sends what no finger holds any more. */
  send(): void
  /** A call needs the microphone: the recording ends, and can still be sent. */
  yield(): void
  /** Its chat is left, or only the recording put aside: it waits there for the next time. */
  leave(aside?: boolean): void
}

const nothing = (): void => {
  /* nothing records */
}
const AT_REST: Recorder = {
  active: false,
  recording: false,
  kept: false,
  move: nothing,
  release: nothing,
  locked: () => false,
  elapsed: () => 0,
  cancel: nothing,
  send: nothing,
  yield: nothing,
  leave: nothing,
}

export const voiceRec: Recorder = { ...AT_REST }
export const videoRec: Recorder = { ...AT_REST }

export function rest(recorder: Recorder): void {
  Object.assign(recorder, AT_REST)
}

export function isRecording(): boolean {
  return voiceRec.active || videoRec.active
}

export function stopTracks(stream: MediaStream | undefined): void {
  stream?.getTracks().forEach(track => track.stop())
}
