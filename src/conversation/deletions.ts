// Deletions wait on this device until the server tells that the message is gone: a reload without a network must not lose them.
// Meanwhile nobody sees the message any more.
import { ask, heldOf } from './history/device'
import { placeOf } from './history/known'
import { deleting } from './history/shown'
import { redraw } from './history/view'
import { app } from '../core/app'
import { untilAnswered } from '../core/net/until-answered'
import { S } from '../core/state'
import { toast } from '../core/ui/toast'

interface Deletion {
  id: number
  chat_id: number
  for_everyone: boolean
  /** How often it went out again. */
  tries?: number
}

/** An hour of a link that holds: a server that hasn't told it by then never will. Time without a link doesn't count. */
const MOST_TRIES = 450
/** Somebody else may have deleted it meanwhile, and not every server says that there is nothing left to delete. */
const ENOUGH_TO_LOOK = 3

const sentHere = new Set<number>()

/** The server answers only a refusal; that a message is gone it tells everybody. */
export const deletions = untilAnswered<Deletion, number>(
  'deletions',
  ({ id }) => id,
  async (deletion, becomes) => {
    const { id, for_everyone, tries = 0 } = deletion
    if (!S.socket?.connected || (await isBeingCopied(id))) return
    if (tries === MOST_TRIES) {
      showAgain(id)
      return becomes()
    }
    // Many are deleted at once, and noting each would hold them up: the first try of a page doesn't count.
    if (sentHere.has(id)) await becomes({ ...deletion, tries: tries + 1 })
    sentHere.add(id)
    if (tries === ENOUGH_TO_LOOK) looked = looked.then(() => look(deletion, false))
    S.socket.emit('message:delete', { id, for_everyone }, (answer?: { error?: string }) => {
      if (answer?.error) looked = looked.then(() => look(deletion, true))
    })
  },
)

/** Messages that are still being forwarded. They are deleted only after that: the server would refuse to copy a deleted one, and its file would be gone. */
async function isBeingCopied(id: number): Promise<boolean> {
  return (await app.outboxAll()).some(
    ({ failed, payload }) => !failed && id === (payload.forward_of ?? payload.forward_src_id),
  )
}

export async function deleteMessages(chat_id: number, ids: readonly number[], for_everyone: boolean): Promise<void> {
  hide(ids)
  // In the list the chat's row doesn't go on saying what was deleted.
  app.dropFromRow(chat_id, ids)
  await deletions.add(...ids.map(id => ({ id, chat_id, for_everyone })))
  // A change that still waits would be refused, and bring the deleted words back as a message of their own.
  for (const { cid, edits } of await app.outboxAll()) if (edits && ids.includes(edits.id)) await app.outboxDrop(cid)
}

function hide(ids: readonly number[]): void {
  for (const id of ids) deleting.add(id)
  void redraw()
}

function showAgain(id: number): void {
  deleting.delete(id)
  void redraw()
}

/** At the start: what was deleted before the app was closed. */
export async function hideDeleted(): Promise<void> {
  const waiting = await deletions.all()
  if (waiting.length) hide(waiting.map(({ id }) => id))
}

/** One after another: a page mostly answers for the others too. */
let looked: Promise<unknown> = Promise.resolve()

/** What is gone, because somebody else has deleted it meanwhile, is settled. A message whose deletion was refused comes back. */
async function look({ id, chat_id }: Deletion, refused: boolean): Promise<void> {
  // An earlier answer has settled it.
  if (!deleting.has(id)) return deletions.drop(id)
  const isKnown = async (): Promise<boolean> => {
    const { list } = (await heldOf(chat_id)).thread
    return list[placeOf(list, id)]?.id === id
  }
  if (refused && !(await isKnown())) {
    showAgain(id)
    return deletions.drop(id)
  }
  try {
    await ask(chat_id, { before: id + 1 })
  } catch {
    return /* it goes out again, and is refused again */
  }
  const isThere = await isKnown()
  if (isThere && !refused) return
  await deletions.drop(id)
  if (!isThere) return
  showAgain(id)
  void app.refreshChats()
  toast('پیام حذف نشد')
}
