// Seals a text the way its chat requires. A chat that promises sealing never falls back to plain words.
import { Explained, wordsOf } from '../../core/failures'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { E2EE } from '../keys/e2ee'
import { findReaders, peerHasNoKey, type NoReaders } from './recipients'
import { pairWith, SECRET } from '../secret/keys'
import { loadSecretChats, secretChatsFromDevice } from '../secret/list'
import { meantForOthers } from '../secret/person'
import { noteSealed } from '../secret/notes'
import { E2EE_REQUIRED, isSecret } from './kinds'
import type { Chat } from '../../chats/types'
import type { RecipientKey, SealedChat } from '../types'

/** What a send or an edit carries of its text. */
export type SealedText = { enc: 1; body: string; keys: RecipientKey[] } | { text: string }
/** Why it can't be sealed; `later` when another try may succeed. */
export interface NotSealed {
  error: string
  later?: boolean
}

const SAY = {
  noSupport: 'این دستگاه از چتِ مخفی پشتیبانی نمی‌کند',
  notLoaded: 'چتِ مخفی هنوز روی این دستگاه بارگذاری نشده — چند لحظهٔ دیگر دوباره بفرست',
  ended: 'این چتِ مخفی دیگر نیست',
  notAccepted: 'چتِ مخفی هنوز پذیرفته نشده',
  noPeerKey: 'ارسال نشد — این مخاطب هنوز برنامه را باز نکرده و کلیدِ رمزنگاری ندارد. وقتی وارد شد، دوباره بفرست',
  noKeys: 'ارسال نشد — دوباره امتحان کن',
  refused: 'ارسال نشد',
}

const isSecretHere = ({ id, secret }: SealedChat): boolean => !!secret || isSecret(id)

/** Null when it must not go; the user has been told why. */
export async function e2eeSeal(chat: Chat, text: string): Promise<SealedText | null> {
  const sealed = await sealFor(chat, text)
  if (!('error' in sealed)) return sealed
  toast(sealed.error)
  return null
}

/** `found` is called once the readers' keys are there. */
export async function sealFor(chat: SealedChat, text: string, found?: () => void): Promise<SealedText | NotSealed> {
  if (isSecretHere(chat)) return (await endedSecret(chat.id)) ?? secretBlock(chat) ?? sealSecret(chat, text)
  if (!E2EE_REQUIRED(chat)) return { text }
  const readers = await findReaders(chat)
  found?.()
  if (typeof readers === 'string') return { error: whyUnsealed(readers), later: readers === 'unreached' }
  try {
    return { enc: 1, ...(await E2EE.encryptFor(text, readers)) }
  } catch (failure) {
    return { error: wordsOf(failure, SAY.noKeys) }
  }
}

export function whyUnsealed(reason: NoReaders): string {
  return reason === 'keyless' ? SAY.noPeerKey : SAY.noKeys
}

/** Why nothing could be sealed for the chat. */
export function noKeysText(chat: Chat): string {
  return whyUnsealed(peerHasNoKey(chat) ? 'keyless' : 'unreached')
}

/** What this device knows at once against writing in a secret chat; the account's ordinary keys never take its place. */
export function secretBlock(chat: SealedChat): NotSealed | null {
  if (!isSecretHere(chat)) return null
  if (!SECRET.supported) return { error: SAY.noSupport }
  const secret = S.secret?.get(chat.id)
  if (secret) return secret.state === 'pending' ? { error: SAY.notAccepted } : null
  void loadSecretChats(2)
  return { error: SAY.notLoaded, later: true }
}

/** Right after a start the list may still be on its way; once it is here without the chat, the other side has deleted it. */
async function endedSecret(chatId: number): Promise<NotSealed | null> {
  await secretChatsFromDevice()
  const listed = (): boolean => S.secret!.has(chatId)
  if (!SECRET.supported || listed() || !(await loadSecretChats(2)) || listed()) return null
  return { error: SAY.ended }
}

async function sealSecret(chat: SealedChat, text: string): Promise<SealedText | NotSealed> {
  const chatId = chat.id
  try {
    const meant = meantForOthers(chat, (await pairWith(chatId))?.person)
    if (meant) return { error: meant }
    const body = await SECRET.encrypt(chatId, S.secret!.get(chatId)!.peer_pub, text)
    await noteSealed(chatId, body)
    return { enc: 1, body, keys: [] }
  } catch (failure) {
    // The device's memory gives no answer now.
    return { error: wordsOf(failure, SAY.refused), later: !(failure instanceof Explained) }
  }
}
