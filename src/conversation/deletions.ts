// Deletions wait on this device until the server tells that the message is gone: a reload without a network must not lose them.
import { ck, offChange } from '../core/net/offline'
import { S } from '../core/state'

interface Deletion {
  id: number
  for_everyone: boolean
  /** When it first went out, in milliseconds. */
  sent?: number
}

/** A server that hasn't told it by then refuses it, or lost the message another way. */
const GIVEN_UP_MS = 3_600_000

/** Nothing is written where `next` gives nothing. */
function change(next: (waiting: Deletion[]) => Deletion[] | undefined): Promise<boolean> {
  return offChange<Deletion[]>('kv', ck('deletions'), (waiting = []) => next(waiting))
}

function emit({ id, for_everyone }: Deletion): void { S.socket?.emit('message:delete', { id, for_everyone }) }

export async function deleteMessages(ids: readonly number[], for_everyone: boolean): Promise<void> {
  const sent = S.socket?.connected ? Date.now() : undefined
  const deletions = ids.map((id): Deletion => ({ id, for_everyone, sent }))
  const kept = await change(waiting => [...waiting.filter(({ id }) => !ids.includes(id)), ...deletions])
  // Without storage the link itself holds them, as long as this page lives.
  if (sent || !kept) deletions.forEach(emit)
  again()
}

const TOLD_WITHIN_MS = 8000
let timer: ReturnType<typeof setTimeout> | undefined

/** One that got lost on a link that holds is sent again. */
function again(): void {
  clearTimeout(timer)
  timer = setTimeout(() => { if (S.socket?.connected) void sendDeletions() }, TOLD_WITHIN_MS)
}

/** On each connection, those that no answer has come for. */
export async function sendDeletions(): Promise<void> {
  let due: Deletion[] = []
  await change(waiting => {
    const now = Date.now()
    due = waiting.filter(({ sent = now }) => now - sent < GIVEN_UP_MS).map(deletion => ({ ...deletion, sent: deletion.sent ?? now }))
    return waiting.length ? due : undefined
  })
  due.forEach(emit)
  if (due.length) again()
}

export async function forgetDeletions(ids: readonly number[]): Promise<void> {
  await change(waiting => waiting.some(({ id }) => ids.includes(id)) ? waiting.filter(({ id }) => !ids.includes(id)) : undefined)
}
