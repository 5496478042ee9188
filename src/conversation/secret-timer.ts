// The self-destruct time of a secret chat, where the open chat shows it; and the shell's guard against screenshots.
import { isAtBottom, rowsBox, scrollToBottom } from './place'
import { app } from '../core/app'
import { serverNow } from '../core/clock'
import { $ } from '../core/dom'
import { faNum } from '../core/format'
import { element, html } from '../core/markup'
import { shell } from '../core/shell'
import { S } from '../core/state'
import { toast } from '../core/ui/toast'

export function ttlLabel(seconds: number): string {
  return (app.SECRET_TTL_LABELS.find(([value]) => value === seconds) ?? app.SECRET_TTL_LABELS[0]!)[1]
}

const UNITS = [
  [604_800, 'ه'],
  [86_400, 'ر'],
  [3600, 'س'],
  [60, 'د'],
  [1, 'ث'],
] as const

/** 3600 as ۱س. */
export function ttlShort(seconds: number): string {
  const [unit, sign] = UNITS.find(([size]) => seconds >= size) ?? []
  return unit ? faNum(Math.round(seconds / unit)) + sign : ''
}

/** A small mark on the picture in the header. */
export function syncTtlChip(): void {
  const avatar = $('#chInfo .avatar')
  const ttl = S.activeChat && S.secret?.get(S.activeChat.id)?.ttl
  $('.ttl-chip', avatar ?? undefined)?.remove()
  if (avatar && ttl)
    avatar.append(
      element(html`
        <span class="ttl-chip" role="img" aria-label="خودتخریبی: ${ttlLabel(ttl)}">${ttlShort(ttl)}</span>
      `),
    )
}

/** Reading starts the clocks here as on the server: without a network what was read goes on time too. One that runs already goes on. */
export function secretRead(chatId: number, upTo: number, byMe: boolean): void {
  if (!app.isSecret(chatId)) return
  void app.changed(chatId, message => {
    const { id, sender_id, burn_after = 0, expires_at = 0 } = message
    const own = sender_id === S.me?.id
    const end = Math.ceil(serverNow() + burn_after)
    return burn_after && id <= upTo && own !== byMe && end < expires_at ? { ...message, expires_at: end } : message
  })
}

const ECHO_MS = 8000
let said: { chatId: number; ttl: number; at: number } | undefined

/** A change that was made here comes twice: as the request's answer and as the server's event. It is said once. */
export function secretTtlChanged(chatId: number, ttl: number, mine: boolean): void {
  const now = Date.now()
  const repeated = said?.chatId === chatId && said.ttl === ttl && now - said.at < ECHO_MS
  said = { chatId, ttl, at: now }
  const sentence = ttl ? `زمان خودتخریبی روی ${ttlLabel(ttl)} تنظیم شد` : 'خودتخریبی خاموش شد'
  if (S.activeChat?.id !== chatId) {
    if (mine) toast(sentence)
    return
  }
  syncTtlChip()
  if (!repeated) sayInThread(sentence)
}

/** A line at the thread's end that is no message: it goes with the next drawing. */
function sayInThread(text: string): void {
  const atEnd = isAtBottom()
  const box = rowsBox()
  ;($(':scope > .stretch:last-child', box ?? undefined) ?? box)?.append(
    element(html`
      <div class="service-line" role="status"><span>${text}</span></div>
    `),
  )
  if (atEnd) scrollToBottom()
}

/** In the Android shell no screenshot can be taken while a secret chat is open. */
export function syncSecureFlag(): void {
  const secret = !!S.activeChat && !!S.secret?.has(S.activeChat.id) && !!$('#chatView.open')
  shell(secret ? 'secureOn' : 'secureOff')
}
