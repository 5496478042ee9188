// A call that rings here, until somebody answers it, refuses it, or it is over.
import { heardLater } from './ending'
import { Sound } from '../../core/sound/sound'
import { systemNotice } from '../../core/frame/system-notice'
import { S } from '../../core/state'
import { Call, inCall, join, RING_MS, steps, type Person } from '../call'

export interface Ring {
  from?: Person
  video?: boolean
  room?: string
  group?: boolean
  gcall?: boolean
  members?: Person[]
}

/** The ring that was refused last: the server may not have heard of it when the link broke. */
let declined: string | null = null

export function ringsHere({ from, video, room, group, gcall, members }: Ring): void {
  if (!from) return
  if (inCall()) {
    // Somebody else rings while we dial: the end of their ring isn't the end of our call.
    if (room && room !== Call.room) heardLater(room)
    return
  }
  if (room && room === declined && !group) return void S.socket?.emit('call:decline', { to: from.id, room })
  Object.assign(Call, {
    peer: Number(from.id),
    peerInfo: from,
    video: !!video,
    caller: false,
    room: room ?? null,
    invite: { group: !!group, gcall: !!gcall, members: members ?? [] },
  })
  steps.renderCallUI('incoming')
  Sound.startLoop('ringIn')
  // For a link that never comes back to say that the ring is over.
  Call.ringTimer = setTimeout(() => {
    if (Call.status === 'incoming') steps.cleanupCall('تماس از دست رفت')
  }, RING_MS + 20_000)
  const body = group ? 'دعوت به تماس گروهی' : video ? '📹 تماس تصویری ورودی' : '📞 تماس صوتی ورودی'
  void systemNotice({ call: true, from_id: from.id, tag: room && `ring-${room}`, title: from.name, body })
}

/** Another device of ours has answered or declined; this one had perhaps just asked for its microphone. */
export function takenElsewhere(): void {
  if (!Call.caller && !Call.sid) steps.cleanupCall()
}

function declineCall(): void {
  declined = Call.room
  S.socket?.emit('call:decline', { to: Call.peer, room: Call.room })
  steps.cleanupCall()
}

join({ declineCall })
