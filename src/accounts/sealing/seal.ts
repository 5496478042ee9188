// Seals a text the way its chat requires. A chat that promises sealing never falls back to plain words.
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { E2EE } from '../keys/e2ee'
import { e2eeChatRecipients, peerHasNoKey } from './recipients'
import type { Chat } from '../../chats/types'
import type { RecipientKey, SealedEnvelope } from '../types'

/** What a send or an edit carries of its text. */
export type SealedText = { enc: 1; body: string; keys: RecipientKey[] } | { text: string }

const SAY = {
  noSupport: 'این دستگاه از چتِ مخفی پشتیبانی نمی‌کند',
  notLoaded: 'چتِ مخفی هنوز روی این دستگاه بارگذاری نشده — چند لحظهٔ دیگر دوباره بفرست',
  notAccepted: 'چتِ مخفی هنوز پذیرفته نشده',
  noPeerKey: 'ارسال نشد — این مخاطب هنوز برنامه را باز نکرده و کلیدِ رمزنگاری ندارد. وقتی وارد شد، دوباره بفرست',
  noKeys: 'ارسال نشد — دوباره امتحان کن',
  refused: 'ارسال نشد',
}

/** Only a channel's posts travel open. */
export function E2EE_REQUIRED(chat: Chat | null | undefined): boolean { return !!chat && chat.type !== 'channel' }

/** Null when it must not go; the user has been told why. */
export async function e2eeSeal(chat: Chat, text: string): Promise<SealedText | null> {
  if (chat.secret || S.secret?.has(chat.id)) return sealSecret(chat.id, text)
  const sealed = await e2eeEncryptForChat(chat, text).catch(() => null)
  if (sealed) return { enc: 1, ...sealed }
  return e2eeBlockSend(chat) ? null : { text }
}

async function e2eeEncryptForChat(chat: Chat, text: string): Promise<SealedEnvelope | null> {
  const readers = await e2eeChatRecipients(chat)
  return readers && E2EE.encryptFor(text, readers)
}

/** Says why a chat whose keys are missing takes nothing now; false for a chat that may go open. */
export function e2eeBlockSend(chat: Chat): boolean {
  if (!E2EE_REQUIRED(chat)) return false
  toast(noKeysText(chat))
  return true
}

/** Why nothing could be sealed for the chat. */
export function noKeysText(chat: Chat): string { return peerHasNoKey(chat) ? SAY.noPeerKey : SAY.noKeys }

async function sealSecret(chatId: number, text: string): Promise<SealedText | null> {
  const secret = S.secret?.get(chatId)
  if (!secret || !app.SECRET?.supported) {
    e2eeSecretMissing()
    return null
  }
  if (secret.state !== 'ready') {
    toast(SAY.notAccepted)
    return null
  }
  try {
    return { enc: 1, body: await app.SECRET.encrypt(chatId, secret.peer_pub, text), keys: [] }
  } catch (failure) {
    toast((failure as Error).message || SAY.refused)
    return null
  }
}

function e2eeSecretMissing(): void {
  if (!app.SECRET?.supported) return toast(SAY.noSupport)
  void app.loadSecretChats?.(2)
  toast(SAY.notLoaded)
}
