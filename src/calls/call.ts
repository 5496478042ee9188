// The one record of the page's call. It is never replaced: at the end of a call it gets its first values back.
import { faNum } from '../core/format'
import { shell } from '../core/shell'
import { S } from '../core/state'

/** Most people in one call, oneself included. */
export const CALL_MAX = 5
/** So long an unanswered ring lasts for the one who dialled. */
export const RING_MS = 45_000
/** After an answer the sound must flow within this time. */
export const CONNECT_MS = 35_000

export interface Person {
  id: number
  name: string
  avatar?: string | null
  title?: string
  away?: boolean
}

/** Somebody else in the call, and the link to them. One that no longer stands in `Call.peers` is over: whatever still waits for it stops. */
export interface CallPeer {
  id: number
  info: Person
  pc: RTCPeerConnection | null
  /** What comes from them. */
  stream: MediaStream | null
  /** Candidates that came before a description. */
  pending: RTCIceCandidateInit[]
  /** Every signal, kick and renegotiation, one at a time. */
  q: Promise<unknown>
  /** Their build negotiates perfectly and knows group calls; until the server says so it counts as old. */
  modern: boolean
  /** This side gives way when two offers collide. */
  polite: boolean
  makingOffer: boolean
  ignoreOffer: boolean
  /** Our camera's slot; it stays when the camera goes off. */
  vsender: RTCRtpSender | null
  asender: RTCRtpSender | null
  /** The link has been up at least once. */
  connected: boolean
  /** The server holds their place while their own link is down. */
  away: boolean
  muted: boolean
  /** False once they said that their camera is off. */
  cam: boolean
  /** Their picture moves. */
  picture: boolean
  retryTimer: ReturnType<typeof setTimeout> | null
}

export type CallStatus = '' | 'calling' | 'incoming' | 'connecting' | 'connected'
type Timer = ReturnType<typeof setTimeout> | null

export interface CallRecord {
  /** The server's id of the call. */
  room: string | null
  peers: Map<number, CallPeer>
  /** Rung, but not yet in the call. */
  ringing: Map<number, Person>
  /** The invitation that rang here, until it was taken up. */
  invite: { group?: boolean; gcall?: boolean; members?: Person[] } | null
  /** Whom the screen of a call between two, the small window and the phone's notification are about. */
  peer: number | null
  peerInfo: Person | null
  /** Whom we rang: the call's line goes into the chat with them. */
  logPeer: number | null
  /** Some camera in it is on. */
  video: boolean
  /** Our microphone, and our camera while it is on. */
  local: MediaStream | null
  caller: boolean
  /** When the first sound flowed, in milliseconds; 0 before. */
  t0: number
  /** Since when no link to anybody has stood, by the page's own clock; 0 while one does. */
  brokenAt: number
  status: CallStatus
  muted: boolean
  timer: Timer
  ringTimer: Timer
  connectTimer: Timer
  statsTimer: Timer
  /** Our own picture is the large one. */
  swapped: boolean
  speakerOn: boolean
  /** The chosen output device; empty for the system's own. */
  sinkId: string
  facing: 'user' | 'environment'
  /** The realtime link on which the server has this call. */
  sid: string | null
  /** The link on which our dial went out. */
  inviteSid: string | null
  /** Android's ways for the sound, by their keys; null where there are none. */
  routes: Map<string, string> | null
  route: string
  routing: boolean
  /** Raised at the end of every call: whatever waited for the last one compares it and stops. */
  gen: number
  /** What stands in the timer's place until it starts. */
  stText: string
  /** The line under the name that stays. */
  note: { text: string; onTap?: (() => void) | undefined } | null
  /** The line under the name that passes. */
  flashTimer: Timer
  flashText: string
  /** Where the small window was last dragged to, for later calls too. */
  pipPos: { left: string; top: string } | null
  /** Who speaks in a group is looked at with this one. */
  spkTimer: Timer
  /** A camera was on at some moment. */
  hadVideo: boolean
  /** Our camera opens, closes or changes sides: one thing at a time. */
  camBusy: boolean
  /** The loudspeaker came on with a camera, not by choice. */
  autoSpk: boolean
  /** Our picture's cap across the border in a call between two, in kbit/s; 0 for none. */
  intlKbps: number
  /** By person, the bytes that their link has moved. */
  usage: Map<number, number>
  usageAt: number
  lowNoted: boolean
  _pipRestored: boolean
}

const first = (): Omit<CallRecord, 'gen' | 'pipPos'> => ({
  room: null,
  peers: new Map(),
  ringing: new Map(),
  invite: null,
  peer: null,
  peerInfo: null,
  logPeer: null,
  video: false,
  local: null,
  caller: false,
  t0: 0,
  brokenAt: 0,
  status: '',
  muted: false,
  timer: null,
  ringTimer: null,
  connectTimer: null,
  statsTimer: null,
  swapped: false,
  speakerOn: false,
  sinkId: '',
  facing: 'user',
  sid: null,
  inviteSid: null,
  routes: null,
  route: '',
  routing: false,
  stText: '',
  note: null,
  flashTimer: null,
  flashText: '',
  spkTimer: null,
  hadVideo: false,
  camBusy: false,
  autoSpk: false,
  intlKbps: 0,
  usage: new Map(),
  usageAt: 0,
  lowNoted: false,
  _pipRestored: false,
})

export const Call: CallRecord = { ...first(), gen: 0, pipPos: null }

/** The end of every call. Timers, tracks and links have been stopped before. */
export function resetCall(): void {
  Object.assign(Call, first(), { gen: Call.gen + 1 })
}

/** What happens to a call, as its steps know it. */
export type CallState = 'idle' | 'dialling' | 'ringing out' | 'ringing in' | 'answering' | 'connecting' | 'connected'

export function callState(): CallState {
  if (!inCall()) return 'idle'
  if (Call.t0) return 'connected'
  if (Call.status === 'incoming') return 'ringing in'
  if (!Call.caller) return 'answering'
  return Call.connectTimer ? 'connecting' : Call.room ? 'ringing out' : 'dialling'
}

interface Ending {
  note: string
  /** What the caller's line in the chat says after "missed"; without it a call that never connected leaves no line. */
  log?: '' | '-failed' | '-declined' | '-cancelled'
}

/** "link lost" is a call whose links have all failed for good, "no media" an answer after which no sound came. */
export type How = 'hang up' | 'no answer' | 'declined' | 'no dial' | 'no media' | 'link lost' | 'ring over'

/**
 * Every way in which a call ends before its media flowed, by what was going on. A state without an entry ends without a word.
 * A connected call ends with its duration, whatever ended it.
 */
export const ENDINGS: Record<How, Partial<Record<CallState, Ending>>> = {
  'hang up': {
    dialling: { note: 'تماس لغو شد', log: '-cancelled' },
    'ringing out': { note: 'تماس لغو شد', log: '-cancelled' },
    connecting: { note: 'تماس لغو شد', log: '-failed' },
    answering: { note: 'تماس پایان یافت' },
  },
  'no answer': { 'ringing out': { note: 'پاسخی داده نشد', log: '' } },
  declined: {
    'ringing out': { note: 'تماس رد شد', log: '-declined' },
    dialling: { note: 'تماس رد شد', log: '-declined' },
  },
  'no dial': { dialling: { note: 'تماس برقرار نشد', log: '-failed' } },
  'no media': { connecting: { note: 'اتصال برقرار نشد', log: '-failed' }, answering: { note: 'اتصال برقرار نشد' } },
  'link lost': { connected: { note: 'اتصال قطع شد' } },
  'ring over': { 'ringing in': { note: 'تماس از دست رفت' } },
}

export function inCall(): boolean {
  return !!Call.peer || Call.peers.size > 0
}

export function isGroupCall(): boolean {
  return Call.peers.size + Call.ringing.size >= 2 || !!Call.invite?.group
}

/** Keeps the screen on somebody who is in the call. */
export function syncFocusPeer(): void {
  const [someone] = Call.peers.values()
  if (!someone || Call.peers.has(Call.peer ?? 0)) return
  Call.peer = someone.id
  Call.peerInfo = someone.info
}

export function nameOf(person?: Pick<Person, 'name' | 'title'> | null): string {
  return person?.name || person?.title || 'کاربر'
}

export function callLabel(): string {
  return isGroupCall() ? `تماس گروهی (${faNum(Call.peers.size + 1)} نفر)` : nameOf(Call.peerInfo)
}

/** A call into the Android shell; nothing where there is none. */
export const bridge = shell

/** Our camera is on. */
export function camOn(): boolean {
  return !!Call.local?.getVideoTracks().some(track => track.enabled && track.readyState === 'live')
}

/** Tells the others of our microphone and camera. One that is on makes it a video call; `voiceAgain` when the last one went off. */
export function sendCallState(voiceAgain = false): void {
  const cam = camOn()
  S.socket?.emit('call:state', { muted: Call.muted, cam, ...((cam || voiceAgain) && { video: cam }) })
}

/**
 * What the files of a call do for each other. They call in circles (a link that fails ends the call, its end closes the links),
 * so each joins its steps here and calls the others' by this record.
 */
export interface CallSteps {}
export const steps = {} as CallSteps
export function join(part: Partial<CallSteps>): void {
  Object.assign(steps, part)
}
