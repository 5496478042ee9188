// What goes on between the members of a call, and what happens when their links drop and come back.
import { signedIn } from '../accounts/accounts'
import { api, control, done } from '../ground/api'
import { bodyOf, flag, id, maybe, sizeOf, text, whole } from '../ground/checks'
import { on, onConnect, onDisconnect, tellPage, type Link } from '../ground/realtime'
import { memberFor, room } from './answering'
import {
  awaitBack,
  callOf,
  callUser,
  endCall,
  hasLapsed,
  holdPlace,
  inRoom,
  leave,
  roomOf,
  rungIn,
  stopRinging,
  tellMembers,
  wasTaken,
  type Member,
  type Room,
} from './rooms'

/** The call that goes on over this very link. A page that has come back says so first, by "call:resume". */
function mine(link: Link): { call: Room; member: Member } | undefined {
  const call = callOf(link.data.userId)
  const member = call?.members[link.data.userId]
  return call && member?.link === link.id ? { call, member } : undefined
}

/** Descriptions and candidates of a link; nobody here reads them. */
const MOST_LETTERS = 200_000
const signal = (value: unknown): object => {
  if (typeof value !== 'object' || value === null || sizeOf(value) > MOST_LETTERS) return {}
  const { sdp, candidate, videoUpgrade } = value as Record<string, unknown>
  return {
    ...(sdp !== undefined && { sdp }),
    ...(candidate !== undefined && { candidate }),
    ...(videoUpgrade === true && { videoUpgrade }),
  }
}

on('call:signal', { to: id, data: signal }, (link, { to, data }) => {
  const { call } = mine(link) ?? {}
  const peer = call?.members[to]
  if (call && peer) tellPage(peer.link, 'call:signal', { from: link.data.userId, data, room: call.id })
})

on('call:state', { muted: flag, cam: flag, video: maybe(flag) }, (link, { muted, cam, video }) => {
  const { call, member } = mine(link) ?? {}
  if (!call || !member) return
  Object.assign(member, { muted, cam })
  call.video = video ?? call.video
  tellMembers(call, 'call:state', () => ({ from: link.data.userId, muted, cam, video }), link.data.userId)
})

// Nobody's volume is counted here.
on('call:media', { room }, () => {
  /* taken */
})

const byPerson = (value: unknown): Record<number, unknown> => Object(value) as Record<number, unknown>

// Apps count only links that are up: one that grows carries sound, also to somebody whose way to the server is cut.
on('call:usage', { room, bytes: whole(), peers: byPerson }, (link, { peers }) => {
  const { call, member } = mine(link) ?? {}
  if (!call || !member) return
  const { moved: before = {} } = member
  member.moved = Object.fromEntries(inRoom(call).map(id => [id, typeof peers[id] === 'number' ? peers[id] : 0]))
  for (const id of inRoom(call))
    if (call.members[id]!.away && member.moved[id]! > (before[id] ?? 0)) awaitBack(call, id)
})

on('call:end', { room, sid: maybe(text(100)) }, (link, { room, sid }) => {
  const me = link.data.userId
  const call = room ? roomOf(room) : callOf(me)
  const member = call?.members[me]
  // What was said on a link that died arrives over the next one: it names the old one, or comes from the same page.
  if (call && member && ([link.id, sid].includes(member.link) || (member.dev && member.dev === link.data.dev)))
    leave(call, me)
  // Answered, and given up before the microphone was open.
  if (call?.ringing[me]) stopRinging(call, me, 'declined', link.id)
})

function isBack(call: Room, who: number): void {
  call.members[who]!.away = false
  // The others are told even if nobody had noticed that the link was down: what was sent over it is lost, and they send it again.
  tellMembers(call, 'call:member-back', () => ({ user: who }), who)
  // The cut that ends for one ends for the others too, if a little later.
  for (const id of inRoom(call)) if (call.members[id]!.away) awaitBack(call, id)
}

on('call:resume', { room, ringing: flag, silent: maybe(flag) }, (link, { room, ringing, silent }) => {
  const me = link.data.userId
  const call = room ? roomOf(room) : callOf(me)
  const member = call?.members[me]
  if (call?.ringing[me]) return { room: call.id, stillRinging: true }
  const same = member && (member.link === link.id || member.dev === link.data.dev)
  if (!call || !same) return { gone: true, elsewhere: !!member || (ringing && !!room && wasTaken(room, me)) }
  // Their place was kept for them, and longer only if their sound has flowed on.
  if (silent && hasLapsed(member)) {
    leave(call, me, 'lost')
    return { gone: true }
  }
  Object.assign(member, { link: link.id, session: link.data.session })
  isBack(call, me)
  return {
    room: call.id,
    stillRinging: !call.answered,
    video: call.video,
    members: inRoom(call)
      .filter(id => id !== me)
      .map(id => memberFor(call, me, id)),
    ringing: rungIn(call).map(id => callUser(me, id)),
  }
})

onDisconnect(link => {
  const { call } = mine(link) ?? {}
  if (call) holdPlace(call, link.data.userId)
})
// After a silence it is still the same link, and says nothing of it.
onConnect(link => {
  const { call } = mine(link) ?? {}
  if (call) isBack(call, link.data.userId)
})

// A page that closes in the middle of a call, or the shell when its app is removed.
api.post('/call/leave', async c => {
  const { me, login } = signedIn(c)
  const call = roomOf((await bodyOf(c, { room })).room)
  if (call?.members[me.id]?.session === login.id) leave(call, me.id)
  return done(c)
})

// What the service's metering tells people.
control.post('/calls', async c => {
  const { user_id, vkbps, left } = await bodyOf(c, { user_id: id, vkbps: maybe(whole()), left: maybe(whole()) })
  const call = callOf(user_id)
  if (!call) return done(c)
  if (vkbps !== undefined) tellMembers(call, 'call:net', () => ({ intl: vkbps > 0, vkbps }))
  if (left) tellPage(call.members[user_id]!.link, 'call:limit-warn', { room: call.id, bytes: left })
  if (left === 0) endCall(call, 'limit', user_id)
  return done(c)
})
