// For whom this device has sealed the user's own messages lately. The server's word isn't enough to seal one again: it could
// name any message that the user can read, and anybody as its reader.
import { ck, namesBelow, offChange, offDel, offGet, offPut } from '../../core/net/offline'
import type { WrappedContentKey } from '../../core/pure/open-sealed'
import { S } from '../../core/state'
import type { RecipientKey } from '../types'
import { HEALED_MS } from './ask-retry'

/** Without `readers` it is a group's: whoever is in it when the message arrives, which only the server knows, as it does when it is sealed. */
interface Sealed {
  at: number
  readers?: number[]
  /** The keys it was sealed for since, in a group, and all in a chat of two: whoever has one of them needs no other. */
  kids?: (string | undefined)[]
}

const DAY = 86_400_000
const dayOf = (at: number): number => Math.floor(at / DAY)
const today = (): number => dayOf(Date.now())
const ALL = 'sealed:'
/** Named by the user's own copy of the content key, which nobody else can make. */
const nameOf = (own: string, day: number): string => ck(`${ALL}${day}:${(JSON.parse(own) as WrappedContentKey).wk}`)

/** Called with what leaves this device. `at`: when it goes out, if the server keeps it until then. */
export function rememberReaders(keys: readonly RecipientKey[] = [], chatId?: number, at = Date.now()): void {
  const own = keys.find(key => key.user_id === S.me?.id)
  const inGroup = S.chats.find(({ id }) => id === chatId)?.type === 'group'
  if (own)
    void offPut('kv', nameOf(own.payload, dayOf(at)), {
      at,
      ...(!inGroup && { readers: keys.map(key => key.user_id), kids: keys.map(key => key.kid) }),
    } satisfies Sealed)
}

/** Whether a message is the user's own, young by this device's clock, and meant for this reader, who hasn't got this key for it yet. */
export async function sealedHereFor(own: string, userId: number, kid: string): Promise<boolean> {
  // The phone may have been ahead then.
  for (let day = today() + 1; day >= today() - HEALED_MS / DAY; day--) {
    const found = await offGet<Sealed>('kv', nameOf(own, day))
    if (found)
      return (
        Date.now() - found.at <= HEALED_MS &&
        (found.readers?.includes(userId) ?? true) &&
        (userId === S.me?.id || !found.kids?.includes(kid))
      )
  }
  return false
}

export async function rememberHealed(own: string, kid: string): Promise<void> {
  for (let day = today() + 1; day >= today() - HEALED_MS / DAY; day--)
    await offChange<Sealed>('kv', nameOf(own, day), found => found && { ...found, kids: [...(found.kids ?? []), kid] })
}

export async function forgetOldReaders(): Promise<void> {
  for (const name of await namesBelow(ALL))
    if (Number.parseInt(name) < today() - HEALED_MS / DAY) await offDel('kv', ck(ALL + name))
}
