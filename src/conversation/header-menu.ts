import { blockFlow, clearHistoryFlow, muteChoices, setChatMute } from './chat-flows'
import { deleteDmFlow, deleteSecretFlow } from './delete-chat'
import { callPeer } from './header'
import { ttlLabel } from './secret-timer'
import type { Chat } from '../chats/types'
import { app } from '../core/app'
import { $ } from '../core/dom'
import type { Markup } from '../core/markup'
import { S } from '../core/state'
import { MI } from '../core/ui/icons'
import { showCtx, type ContextMenuItem } from '../core/ui/menu'

/** The menu behind the header's dots: everything that concerns the chat as a whole. */
export function chatHeaderMenu(chat: Chat): void {
  const button = $('#chMore')
  if (S.activeChat?.id !== chat.id || !button) return
  const { left, width, bottom } = button.getBoundingClientRect()
  const anchor = { x: left + width / 2, y: bottom - 6 }
  const { id, type, peer_id: peer, muted } = chat
  const blocked = !!$('#composerBlocked:not([hidden])')
  const secret = S.secret?.get(id)
  const ready = !!secret && secret.state !== 'pending'
  const person = type === 'private' && !!peer
  const official = id === S.officialId

  const items: ContextMenuItem[] = []
  const row = (shown: unknown, label: string, action: () => unknown, icon: Markup, danger?: boolean): void => {
    if (shown) items.push([label, () => void action(), danger ? 'danger' : '', icon])
  }
  row(person && !blocked, 'تماس تصویری', () => callPeer(chat, true), MI.video)
  row(!secret, 'جستجو در گفتگو', () => app.openChatSearch(chat), MI.search)
  row(ready, `خودتخریبی: ${ttlLabel(secret?.ttl ?? 0)}`, () => app.secretTtlSheet(id), MI.timer)
  row(ready && secret.peer_pub, 'تأیید رمزنگاری', () => app.secretVerifySheet(id), MI.shield)
  row(
    !secret && type !== 'saved' && !official,
    muted ? 'صدادار کردن' : 'بی‌صدا کردن…',
    () => (muted ? setChatMute(chat, 0) : showCtx(muteChoices(chat, 1, 8, 24), null, anchor)),
    muted ? MI.bell : MI.mute,
  )
  row(true, 'پس‌زمینهٔ چت', () => app.wallpaperSheet(), MI.wallpaper)
  row(!secret && type !== 'channel', 'پاک‌کردن تاریخچه', () => clearHistoryFlow(chat), MI.clear)
  row(person && !secret && app.SECRET.supported, 'شروع چت مخفی', () => app.startSecretChat(peer!), MI.lock)
  row(
    person && !secret,
    blocked ? 'رفع مسدودی' : 'مسدود کردن',
    () => blockFlow(peer!, chat.title, !blocked),
    MI.block,
    !blocked,
  )
  if (secret) row(true, 'حذف چت مخفی', () => deleteSecretFlow(chat), MI.trash, true)
  else if (type === 'private') row(true, 'حذف گفتگو', () => deleteDmFlow(chat), MI.trash, true)
  else
    row(
      type !== 'saved' && !official,
      type === 'channel' ? 'ترک کانال' : 'ترک گروه',
      () => app.leaveChatFlow(chat),
      MI.leave,
      true,
    )
  showCtx(items, null, anchor)
}
