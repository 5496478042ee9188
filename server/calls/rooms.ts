// The calls that go on: who is in them, who is being rung, and how somebody leaves.
import { randomBytes } from 'node:crypto'
import { ringTag } from '../../src/core/pure/push-payload'
import { accountOf } from '../accounts/accounts'
import { cardOf } from '../accounts/privacy'
import { privateChat } from '../chats/chats'
import { later, now } from '../ground/clock'
import { push } from '../ground/push'
import { onLeave, tell, tellPage, type Event, type Link } from '../ground/realtime'
import { onLoad, table } from '../ground/state'

/** Most people in one call. */
export const CALL_MAX = 5
/** The caller gives up after 45 seconds, a ringing phone after 65. */
const RING_MS = 50_000
/** So long somebody's place is kept while their link is down. */
const HELD_MS = 60_000

export interface Member {
  /** The link on which this person is in the call. After a restart of the server it is gone. */
  link: string
  /** Tells the same page coming back from another one. */
  dev: string
  /** Their login: a device that comes back late frees only its own place. */
  session: string
  /** Their app can take part in a call of more than two. */
  gcall: boolean
  /** Their link is down. */
  away: boolean
  /** So long their place is kept while it is. */
  heldUntil?: number
  /** What has flowed between them and each other person, in bytes, as their app last told. */
  moved?: Record<number, number>
  muted: boolean
  /** Whether their camera is on, once they said so. */
  cam?: boolean
}

export interface Room {
  id: string
  video: boolean
  caller: number
  /** Somebody has answered. */
  answered: boolean
  members: Record<number, Member>
  /** Who is being rung, and by whom. `group`: into a call that others have begun. */
  ringing: Record<number, { by: number; at: number; group: boolean; woken?: boolean }>
}

const calls = table('calls', () => ({ rooms: {} as Record<string, Room> }))

const allRooms = (): Room[] => Object.values(calls.rooms)
export function roomOf(id = ''): Room | undefined {
  return Object.hasOwn(calls.rooms, id) ? calls.rooms[id] : undefined
}
export function callOf(userId: number): Room | undefined {
  return allRooms().find(room => room.members[userId])
}
export function ringsOf(userId: number): Room[] {
  return allRooms().filter(room => room.ringing[userId])
}
export const inRoom = (room: Room): number[] => Object.keys(room.members).map(Number)
export const rungIn = (room: Room): number[] => Object.keys(room.ringing).map(Number)

export const hasLapsed = ({ away, heldUntil = 0 }: Member): boolean => away && heldUntil <= now()
/** In a call that keeps them from another one. Of one whose people have all been cut off for long nobody knows whether it goes on. */
export function isEngaged(userId: number): boolean {
  const member = callOf(userId)?.members[userId]
  return !!member && !hasLapsed(member)
}

export function asMember({ id: link, data: { dev, caps, session } }: Link): Member {
  return { link, dev, session, gcall: caps.includes('gcall'), away: false, muted: false }
}

export interface CallUser {
  id: number
  name: string
  avatar: string | null
}
export function callUser(viewer: number, id: number): CallUser {
  const { display_name, avatar } = cardOf(viewer, accountOf(id)!)
  return { id, name: display_name, avatar: avatar || null }
}

/** To all who are in the call, each on the page that is in it. */
export function tellMembers(room: Room, event: Event, payload: (viewer: number) => object, except?: number): void {
  for (const id of inRoom(room))
    if (id !== except) tellPage(room.members[id]!.link, event, { room: room.id, ...payload(id) })
}

export function openRoom(link: Link, video: boolean): Room {
  const id = randomBytes(9).toString('base64url')
  const caller = link.data.userId
  return (calls.rooms[id] = { id, video, caller, answered: false, members: { [caller]: asMember(link) }, ringing: {} })
}

/** Rings all of somebody's devices; who isn't looking is woken. */
export function ring(room: Room, to: number, by: number): void {
  room.ringing[to] = { by, at: now(), group: room.answered }
  sendRing(room, to)
  wake(room, to)
  awaitAnswer(room, to, RING_MS)
}

/** A page in front rings by itself. */
function wake(room: Room, to: number): void {
  const ringing = room.ringing[to]!
  const { by, group } = ringing
  const words = group ? 'دعوت به تماس گروهی' : room.video ? '📹 تماس تصویری ورودی' : '📞 تماس صوتی ورودی'
  ringing.woken ||= push(to, {
    call: true,
    from_id: by,
    tag: ringTag(by),
    title: callUser(to, by).name,
    body: words,
  })
}

// Behind a dead line no page has rung.
onLeave.push(userId => {
  for (const room of ringsOf(userId)) wake(room, userId)
})

export function sendRing(room: Room, to: number, page?: string): void {
  const { by, group } = room.ringing[to]!
  const payload = {
    from: callUser(to, by),
    video: room.video,
    room: room.id,
    group,
    gcall: !!room.members[by]?.gcall,
    members: inRoom(room).map(id => callUser(to, id)),
  }
  if (page) tellPage(page, 'call:incoming', payload)
  else tell(to, 'call:incoming', payload)
}

function awaitAnswer(room: Room, to: number, ms: number): void {
  const started = room.ringing[to]!.at
  later(ms, () => {
    if (roomOf(room.id)?.ringing[to]?.at === started) stopRinging(room, to, 'no answer')
  })
}

/** Who answered or declined a ring that is over: their other devices ask later, when they have a link again. */
const taken = new Map<string, Set<number>>()
export function wasTaken(room: string, userId: number): boolean {
  return !!taken.get(room)?.has(userId)
}

/** The ring is over for this person. `by` is their link that has answered or declined. */
export function ringDone(room: Room, to: number, by?: string): void {
  const { by: caller, woken } = room.ringing[to]!
  delete room.ringing[to]
  push(
    to,
    {
      tag: ringTag(caller),
      ...(by
        ? { call_end: 'taken' }
        : { call_end: 'missed', chat_id: privateChat(to, caller)?.id, title: callUser(to, caller).name }),
    },
    woken,
  )
  if (!by) return tell(to, 'call:ended', { room: room.id })
  tell(to, 'call:taken', { room: room.id }, [by])
  taken.set(room.id, (taken.get(room.id) ?? new Set()).add(to))
  later(5 * 60_000, () => {
    taken.delete(room.id)
  })
}

/** Nobody comes: `reason` is "declined", "upgrade" or that there was no answer. */
export function stopRinging(room: Room, to: number, reason: string, by?: string): void {
  const { group } = room.ringing[to]!
  ringDone(room, to, by)
  if (group) tellMembers(room, 'call:member-declined', () => ({ user: to, reason }))
  else if (reason === 'declined') {
    tellMembers(room, 'call:declined', () => ({}))
    return close(room)
  }
  endIfAlone(room)
}

/** Frees somebody's place. `reason` is told to the one who stays behind alone. */
export function leave(room: Room, who: number, reason?: string): void {
  delete room.members[who]
  if (inRoom(room).length > 1 || (inRoom(room).length && rungIn(room).length))
    tellMembers(room, 'call:member-left', () => ({ user: who }))
  endIfAlone(room, reason)
}

/** A call lives while two are in it, or one who still waits for another. */
function endIfAlone(room: Room, reason?: string): void {
  const members = inRoom(room).length
  if (members < 2 && !(members && rungIn(room).length)) endCall(room, reason)
}

/** For everybody. `self` has used up their volume. */
export function endCall(room: Room, reason?: string, self?: number): void {
  tellMembers(room, 'call:ended', viewer => ({ reason, ...(self !== undefined && { self: viewer === self }) }))
  close(room)
}

function close(room: Room): void {
  for (const id of rungIn(room)) ringDone(room, id)
  delete calls.rooms[room.id]
}

/** Their link is down: the place is kept for a while. */
export function holdPlace(room: Room, who: number): void {
  room.members[who]!.away = true
  tellMembers(room, 'call:member-away', () => ({ user: who }), who)
  awaitBack(room, who)
}

/**
 * From now on their place is kept for a while. As long as nobody in the call has a link it isn't taken at all:
 * nobody waits in vain, and their sound may flow without the server.
 */
export function awaitBack(room: Room, who: number): void {
  room.members[who]!.heldUntil = now() + HELD_MS
  later(HELD_MS, () => {
    const call = roomOf(room.id)
    const member = call?.members[who]
    if (!call || !member || !hasLapsed(member) || Object.values(call.members).every(({ away }) => away)) return
    // A link that was only silent comes back without asking.
    tellPage(member.link, 'call:ended', { room: call.id, reason: 'lost' })
    leave(call, who, 'lost')
  })
}

// Nobody is connected yet when the server starts: everybody's place waits for them.
onLoad.push(() => {
  for (const room of allRooms()) {
    for (const id of inRoom(room)) holdPlace(room, id)
    for (const id of rungIn(room)) awaitAnswer(room, id, Math.max(0, room.ringing[id]!.at + RING_MS - now()))
  }
})
