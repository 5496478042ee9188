// What has happened to the chat list since it was asked for: an answer on its way can't know it.
import type { Chat } from './types'
import type { Message } from '../conversation/types'
import { S } from '../core/state'

export type Arrival = readonly [message: Message, news: boolean]

let begun: Chat[] = []
let arrivals: Arrival[] = []
/** For the page's whole life: the server may not have heard of it yet. */
const ended = new Set<number>()

/** The list is asked for now. */
export function listAsked(): void {
  begun = []
  arrivals = []
}

export function noteBegun(chat: Chat): void {
  begun.push(chat)
}
export function noteArrival(...arrival: Arrival): void {
  arrivals.push(arrival)
}
/** The message was deleted before the list has come: it isn't put into its chat's row again. */
export function forgetArrival(id: number): void {
  arrivals = arrivals.filter(([message]) => message.id !== id)
}
export function noteEnded(id: number): void {
  ended.add(id)
}
/** No list has named it since it ended. */
export const hasEnded = (id: number): boolean => ended.has(id) && !S.chats.some(chat => chat.id === id)

/** Whether a list may name the chat, for all that this page knows: whoever has left a group may be back in it. */
export const lasts = ({ id, type }: Chat): boolean => type === 'group' || type === 'channel' || !ended.has(id)

/** Hands over what the list that has just come may lack. */
export function takeBegun(): Chat[] {
  return begun.splice(0).filter(lasts)
}
export function takeArrivals(): Arrival[] {
  return arrivals.splice(0)
}
