// The menu of one message: all that can be done with it here, always in the same order.
import type { Message } from './types'
import type { Chat } from '../chats/types'
import { confirmDeleteMsgs } from './delete-messages'
import { forwardSheet } from './forward'
import { canWrite, isMine, isReadable, managesChat } from './message-rules'
import { dropMessage } from './purge'
import { pinMessage, unpinMessage } from './pinning'
import { readersSheet } from './readers'
import { reportSheet } from './report'
import { enterSelect, toggleSelect } from './selection'
import { app } from '../core/app'
import { IS_EN } from '../core/build'
import { $ } from '../core/dom'
import { api } from '../core/net/api'
import { PUBLIC_ORIGIN } from '../core/net/origins'
import { untilGone } from '../core/net/until-gone'
import { S } from '../core/state'
import { copyToast } from '../core/ui/copy-toast'
import { guard } from '../core/ui/guard'
import { MI } from '../core/ui/icons'
import { showCtx, type ContextMenuItem, type MenuAnchor } from '../core/ui/menu'
import { toast } from '../core/ui/toast'

type Row = readonly [shown: unknown, ...item: ContextMenuItem]

/** Opens the menu of a message of the open thread; in selection mode it selects the message instead. */
export function msgMenu(id: number, anchor?: MenuAnchor): void {
  const message = S.messages.find(one => one.id === id)
  const chat = S.activeChat
  if (!message || !chat) return
  if (S.selectMode) toggleSelect(id)
  else if (message.pending && message.cid) void app.pendingMenu(message, anchor)
  else if (message.pending || id <= 0) void app.uploadMenu(message, anchor)
  else {
    if (message.view_ttl) showCtx(shownOf(oneTimeRows(message)), null, anchor)
    else showCtx(shownOf(rowsOf(message, chat)), id, anchor)
    $('#ctxOverlay')!.dataset.message = `${id}`
  }
}

const shownOf = (rows: readonly Row[]): ContextMenuItem[] => rows.flatMap(([shown, ...item]) => (shown ? [item] : []))

const WORDED = new Set(['text', 'image', 'video', 'file'])

function rowsOf(message: Message, chat: Chat): Row[] {
  const { id, type, text, read, forward_from, _enc, _encFile } = message
  const mine = isMine(message)
  const secret = app.isSecret(chat.id)
  const pinned = S.pinIds?.has(id)
  // A file's caption is sealed together with the file's key, so editing it needs that key. A GIF from the panel has none.
  const sealable = app.E2EE_REQUIRED(chat) && app.E2EE_MEDIA_TYPES.has(type) ? _encFile : isReadable(message)
  return [
    [canWrite(), 'پاسخ', () => app.setReply(message), '', MI.reply],
    [WORDED.has(type) && text?.trim() && isReadable(message), 'کپی', () => void copyToast(text, 'کپی شد'), '', MI.copy],
    [
      // What stands under somebody's name stays what they wrote.
      mine && !forward_from && WORDED.has(type) && sealable && canWrite(),
      type === 'text' ? 'ویرایش' : 'ویرایش توضیح',
      () => app.setEdit(message),
      '',
      MI.edit,
    ],
    [!secret && pinned, 'برداشتن سنجاق', () => void unpinMessage(message, chat), '', MI.unpin],
    [!secret && !pinned, 'سنجاق', () => pinMessage(message, chat), '', MI.pin],
    [!secret, 'فوروارد', () => forwardSheet(message), '', MI.forward],
    [
      !secret && (chat.type === 'group' || chat.type === 'channel') && chat.username,
      'کپی لینک',
      () => void copyToast(`${PUBLIC_ORIGIN()}/#@${chat.username}/${id}`, 'لینکِ پیام کپی شد'),
      '',
      MI.copy,
    ],
    [mine && chat.type === 'group' && read, 'دیده‌شده توسط…', () => void readersSheet(message), '', MI.select],
    [type === 'sticker' && !_encFile, 'استیکر و پکِ آن', () => void app.stickerInfoSheet(id), '', MI.star],
    [
      app.isGifMsg(message) && (!_enc || _encFile),
      'ذخیره در «گیف‌های من»',
      () => void app.saveGifFromMsg(message),
      '',
      MI.star,
    ],
    [true, 'انتخاب', () => enterSelect(id), '', MI.select],
    [!secret, 'ستاره‌دار کردن', () => void star(id), '', MI.star],
    [!mine, 'گزارش', () => reportSheet(id), '', MI.report],
    [
      chat.type !== 'channel' || mine || managesChat(chat),
      'حذف',
      () => void confirmDeleteMsgs([message]),
      'danger',
      MI.trash,
    ],
  ]
}

function oneTimeRows(message: Message): Row[] {
  return [
    [canWrite(), 'پاسخ', () => app.setReply(message), '', MI.reply],
    [true, 'همین حالا پاک کن', () => void burn(message.id), 'danger', MI.fire],
  ]
}

async function star(id: number): Promise<void> {
  if (await guard(() => api(`/messages/${id}/star`, { method: 'POST', body: {} }), 'انجام نشد')) toast('ستاره‌دار شد')
}

async function burn(id: number): Promise<void> {
  try {
    await untilGone(api(`/messages/${id}/burn`, { method: 'POST' }))
    void dropMessage(id)
    toast(IS_EN ? 'Deleted' : 'پاک شد')
  } catch {
    toast(IS_EN ? 'Couldn’t delete' : 'پاک نشد')
  }
}
