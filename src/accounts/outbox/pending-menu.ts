// What can be done with a message that the server doesn't have yet.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { S } from '../../core/state'
import { copyToast } from '../../core/ui/copy-toast'
import { MI } from '../../core/ui/icons'
import { menuWords, showCtx, type ContextMenuItem, type MenuAnchor } from '../../core/ui/menu'
import { wordsOfWait } from '../../core/why-waiting'
import { _inflight } from './delivery'
import { sendAgain, takeBack, waitOfText } from './outbox'
import { outboxAll } from './outbox-list'
import type { Message } from '../../conversation/types'

export async function pendingMenu(message: Message, anchor?: MenuAnchor): Promise<void> {
  const cid = message.cid!
  if (_inflight.has(cid))
    return showCtx(
      [
        [
          'در حال ارسال… (دیگر لغو نمی‌شود)',
          () => {
            /* tells, does nothing */
          },
          '',
          MI.hourglass,
        ],
      ],
      null,
      anchor,
    )

  const remove = async (): Promise<boolean> => {
    const taken = await takeBack(cid)
    if (taken) app.removeMsgNode(message.id)
    return taken
  }
  const rows: ContextMenuItem[] = []
  if (message.failed) rows.push(['ارسالِ دوباره', () => void sendAgain(cid), '', MI.retry])
  if (message.type === 'text' && message.text) {
    rows.push(
      field()
        ? [
            '✏️ برگرداندن به نوار نوشتن',
            () =>
              void remove().then(taken => {
                if (taken) giveBack(message)
              }),
          ]
        : // Where one may no longer write.
          ['کپی', () => void copyToast(message.text!), '', MI.copy],
    )
  }
  rows.push([message.failed ? 'حذف' : 'لغوِ ارسال', () => void remove(), 'danger', MI.trash])
  // A refused one says itself why it is still here.
  const item = message.failed ? undefined : (await outboxAll()).find(one => one.cid === cid)
  const wait = item && (await waitOfText(item))
  showCtx(rows, null, anchor, wait ? menuWords(wordsOfWait(wait)) : undefined)
}

const field = (): HTMLTextAreaElement | null => $<HTMLTextAreaElement>('#msgInput')

function giveBack({ chat_id, text: words }: Message): void {
  const input = S.activeChat?.id === chat_id ? field() : null
  if (!input) {
    // Its chat was left meanwhile: they wait there.
    const draft = app.draftKeyOf(chat_id)
    const written = app.draftOf(draft)
    return app.keepDraft(draft, written ? `${written}\n${words}` : words)
  }
  // Words taken back are no part of the message that is being edited.
  if (S.editMsg) app.clearEdit()
  input.value = input.value.trim() ? `${input.value}\n${words}` : words
  // So the composer redraws its buttons and keeps the draft.
  input.dispatchEvent(new Event('input', { bubbles: true }))
  input.focus()
}
