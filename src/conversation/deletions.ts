// Deletions wait on this device until the server tells that the message is gone: a reload without a network must not lose them.
// Meanwhile nobody sees the message any more.
import { ask, heldOf } from './history/device'
import { placeOf } from './history/known'
import { deleting } from './history/shown'
import { openAll, redraw } from './history/view'
import { app } from '../core/app'
import { ck, offChange, offGet } from '../core/net/offline'
import { S } from '../core/state'
import { toast } from '../core/ui/toast'

interface Deletion {
  id: number
  chat_id: number
  for_everyone: boolean
  /** How often it went out. */
  tries?: number
}

const TOLD_WITHIN_MS = 8000
/** An hour of a link that holds: a server that hasn't told it by then never will. Time without a link doesn't count. */
const MOST_TRIES = 3_600_000 / TOLD_WITHIN_MS

/** Nothing is written where `next` gives nothing. */
function change(next: (waiting: Deletion[]) => Deletion[] | undefined): Promise<boolean> {
  return offChange<Deletion[]>('kv', ck('deletions'), (waiting = []) => next(waiting))
}

function emit(deletion: Deletion): void {
  const { id, for_everyone } = deletion
  S.socket?.emit('message:delete', { id, for_everyone }, (answer?: { error?: string }) => {
    if (answer?.error) looked = looked.then(() => refused(deletion))
  })
}

/** What is still being passed on stays at the server until its copies are there: afterwards they would be refused, and its file be gone. */
async function beingCopied(): Promise<ReadonlySet<number | undefined>> {
  return new Set(
    (await app.outboxAll()).flatMap(({ failed, payload }) =>
      failed ? [] : [payload.forward_of ?? payload.forward_src_id],
    ),
  )
}

export async function deleteMessages(chat_id: number, ids: readonly number[], for_everyone: boolean): Promise<void> {
  hide(ids)
  void listNewest(chat_id)
  const deletions = ids.map((id): Deletion => ({ id, chat_id, for_everyone }))
  const kept = await change(waiting => [...waiting.filter(({ id }) => !ids.includes(id)), ...deletions])
  // Without storage the link itself holds them, as long as this page lives.
  const copied = await beingCopied()
  const later = ids.filter(id => copied.has(id))
  if (S.socket?.connected || !kept) for (const deletion of deletions) if (!copied.has(deletion.id)) emit(deletion)
  // Nothing else remembers these until their copies have gone.
  if (!kept && later.length) setTimeout(() => void deleteMessages(chat_id, later, for_everyone), TOLD_WITHIN_MS)
  // A change that still waits would be refused, and bring the deleted words back as a message of their own.
  for (const { cid, edits } of await app.outboxAll()) if (edits && ids.includes(edits.id)) await app.outboxDrop(cid)
  again()
}

function hide(ids: readonly number[]): void {
  for (const id of ids) deleting.add(id)
  void redraw()
}

function showAgain(ids: readonly number[]): void {
  for (const id of ids) deleting.delete(id)
  void redraw()
}

const waitingNow = async (): Promise<Deletion[]> => (await offGet<Deletion[]>('kv', ck('deletions'))) ?? []
export async function deletionsWaiting(): Promise<number> {
  return (await waitingNow()).length
}

/** At the start: what was deleted before the app was closed. */
export async function hideDeleted(): Promise<void> {
  const waiting = await waitingNow()
  if (waiting.length) hide(waiting.map(({ id }) => id))
}

/** In the list the chat's row doesn't go on saying what was deleted. */
async function listNewest(chatId: number): Promise<void> {
  const {
    live,
    thread: { list },
  } = await heldOf(chatId)
  // The row is the witness of what was missed: with a link it may only name what is surely the newest.
  if (S.socket?.connected && live === undefined) return
  if (!deleting.has(S.chats.find(({ id }) => id === chatId)?.last_message?.id ?? 0)) return
  const newest = list.filter(({ id }) => !deleting.has(id)).pop()
  app.changeChat(chatId, { last_message: newest ? { ...newest } : null })
  const [opened] = newest ? await openAll(chatId, [newest]) : []
  if (opened) app.patchChat(chatId, { last_message: { ...opened } })
}

/** One after another: a page mostly answers for the others too. */
let looked: Promise<unknown> = Promise.resolve()

/** The message comes back, unless it is gone because somebody else has deleted it meanwhile. */
async function refused({ id, chat_id }: Deletion): Promise<void> {
  // An earlier answer has settled it.
  if (!deleting.has(id)) return forgetDeletions([id])
  const {
    thread: { list: known },
  } = await heldOf(chat_id)
  if (known[placeOf(known, id)]?.id !== id) {
    showAgain([id])
    return forgetDeletions([id])
  }
  try {
    await ask(chat_id, { before: id + 1 })
  } catch {
    return /* it goes out again, and is refused again */
  }
  await forgetDeletions([id])
  const {
    thread: { list },
  } = await heldOf(chat_id)
  if (list[placeOf(list, id)]?.id !== id) return
  showAgain([id])
  toast('پیام حذف نشد')
}

let timer: ReturnType<typeof setTimeout> | undefined

/** One that got lost on a link that holds is sent again. */
function again(): void {
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (S.socket?.connected) void sendDeletions()
  }, TOLD_WITHIN_MS)
}

/** On each connection, those that no answer has come for. */
export async function sendDeletions(): Promise<void> {
  const copied = await beingCopied()
  let due: Deletion[] = []
  let givenUp: number[] = []
  await change(waiting => {
    due = waiting
      .map((deletion): Deletion =>
        copied.has(deletion.id) ? deletion : { ...deletion, tries: (deletion.tries ?? 0) + 1 },
      )
      .filter(({ tries = 0 }) => tries <= MOST_TRIES)
    givenUp = waiting.map(({ id }) => id).filter(id => !due.some(deletion => deletion.id === id))
    return waiting.length ? due : undefined
  })
  if (givenUp.length) showAgain(givenUp)
  for (const deletion of due) if (!copied.has(deletion.id)) emit(deletion)
  if (due.length) again()
}

export async function forgetDeletions(ids: readonly number[]): Promise<void> {
  await change(waiting =>
    waiting.some(({ id }) => ids.includes(id)) ? waiting.filter(({ id }) => !ids.includes(id)) : undefined,
  )
}
