// What a tap on each part of a row does.
import type { Message } from '../types'
import { app } from '../../core/app'
import { openByUsername } from '../../core/frame/links'
import { api } from '../../core/net/api'
import { S, type User } from '../../core/state'
import { copyToast } from '../../core/ui/copy-toast'
import { guard } from '../../core/ui/guard'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { contactCard } from './contact-card'
import { messageOf, openMenu, quickReact } from './press'
import { vote } from './voting'

type Tap = (part: HTMLElement, message: Message) => unknown

const TAPS: readonly [part: string, tap: Tap][] = [
  ['code, pre', part => copyToast(part.textContent)],
  ['.mention', part => openByUsername(part.textContent)],
  ['.spoiler', reveal],
  [
    '.fail-dot',
    (part, message) => {
      const { left, width, top } = part.getBoundingClientRect()
      openMenu(message, { x: left + width / 2, y: top })
    },
  ],
  ['[data-act="like"]', (_, message) => quickReact(message.id)],
  ['[data-act="reply"]', (_, message) => app.setReply(message)],
  [
    '[data-act="menu"]',
    (part, message) => {
      const { left, width, bottom } = part.getBoundingClientRect()
      openMenu(message, { x: left + width / 2, y: bottom })
    },
  ],
  ['[data-onetime]', (_, message) => app.openOneTime(message.id)],
  // A sticker that isn't sent yet opens the menu of unsent messages.
  ['.msg:not(.unsent) .sticker-picture', (_, message) => app.stickerInfoSheet(message.id)],
  ['.media-open', (_, message) => app.openGallery(message.id)],
  ['[data-file]', (part, message) => app.downloadFile(message.id, part)],
  ['[data-callvideo]', callAgain],
  ['[data-uid]', part => app.openUserProfile(Number(part.dataset.uid))],
  [
    '[data-goto]',
    (part, message) => {
      S.jumpFrom = Math.max(0, message.id)
      return app.jumpToMsg(Number(part.dataset.goto))
    },
  ],
  ['[data-rx]', (part, message) => quickReact(message.id, part.dataset.rx)],
  ['[data-fwd-id]', openSource],
  ['[data-addcontact]', addContact],
  ['[data-opt]', (part, message) => vote(message, Number(part.dataset.opt))],
]
const PARTS = TAPS.map(([part]) => part).join()

export function wireTaps(thread: HTMLElement): void {
  thread.addEventListener('click', event => {
    const target = event.target as Element
    const message = messageOf(target.closest<HTMLElement>('.msg'))
    if (!message || S.selectMode) return
    const part = target.closest<HTMLElement>(PARTS)
    if (part) {
      // A @name is a real link, for a middle click or a screen reader; a tap opens it within the page.
      event.preventDefault()
      void TAPS.find(([selector]) => part.matches(selector))![1](part, message)
    } else if (message.pending && message.cid && !target.closest('a, .xfer'))
      openMenu(message, { x: event.clientX, y: event.clientY })
  })
  thread.addEventListener('keydown', event => {
    const part = event.target as HTMLElement
    if (event.key === 'Enter' && part.matches('.spoiler')) reveal(part)
  })
}

function reveal(part: HTMLElement): void {
  part.classList.add('shown')
  part.removeAttribute('role')
}

function callAgain(part: HTMLElement): void {
  const { type, peer_id: id, title: name, avatar } = S.activeChat ?? {}
  if (type === 'private' && id && name)
    void app.startCall(id, { id, name, ...(avatar && { avatar }) }, part.dataset.callvideo === '1')
}

function openSource({ dataset }: HTMLElement): void {
  const id = Number(dataset.fwdId)
  if (dataset.fwdType !== 'channel') void app.openUserProfile(id)
  else if (S.chats.some(chat => chat.id === id)) void app.openChatProfile(id)
  else toast('این کانال برای شما در دسترس نیست')
}

async function addContact(_: HTMLElement, { text }: Message): Promise<void> {
  const { name, username, phone } = contactCard(text)
  if (username) return openByUsername(username)
  if (!phone) return toast('این کارت شماره‌ای ندارد')
  if (!(await uiConfirm(`«${name}» به مخاطبین شما اضافه شود؟`))) return
  await guard(async () => {
    const { contact } = await api<{ contact?: { user?: Pick<User, 'display_name'> } }>('/contacts', {
      method: 'POST',
      body: { name, phone },
    })
    void app.refreshContacts()
    toast(contact?.user ? `🎉 ${contact.user.display_name} عضو پیام‌رسان است!` : 'به مخاطبین اضافه شد')
  })
}
