// What can be done with a message whose file isn't at the server.
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { MI } from '../../core/ui/icons'
import { menuWords, showCtx, type ContextMenuItem, type MenuAnchor } from '../../core/ui/menu'
import { wordsOfWait } from '../../core/why-waiting'
import { waitOfFile } from './order'
import { _uploads, SAY, type Upload } from './uploads'

export async function uploadMenu(message: Message, anchor?: MenuAnchor): Promise<void> {
  const upload = _uploads.get(message.id)
  if (!upload) return showCtx([['حذف', () => app.removeMsgNode(message.id), 'danger', MI.trash]], null, anchor)
  // A failed one says itself why it is still here.
  const wait = upload.failed || upload.sending ? null : await waitOfFile(upload)
  showCtx(rowsFor(upload), null, anchor, wait ? menuWords(wordsOfWait(wait)) : undefined)
}

function rowsFor({ cancel, failed, retry, remove }: Upload): ContextMenuItem[] {
  if (cancel) return [[SAY.cancel, cancel, 'danger', MI.cancel]]
  if (failed)
    return [
      [SAY.again, retry, '', MI.retry],
      ['حذف', remove, 'danger', MI.trash],
    ]
  return [
    [
      'در حال ارسال… (دیگر لغو نمی‌شود)',
      () => {
        /* tells, does nothing */
      },
      '',
      MI.hourglass,
    ],
  ]
}
