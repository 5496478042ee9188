// What can be done with a message whose file isn't at the server.
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { MI } from '../../core/ui/icons'
import { menuWords, showCtx, type ContextMenuItem, type MenuAnchor } from '../../core/ui/menu'
import { wordsOfWait } from '../../core/why-waiting'
import { waitOfFile } from './order'
import { _uploads, hasStopped, SAY, type Upload } from './uploads'

export async function uploadMenu(message: Message, anchor?: MenuAnchor): Promise<void> {
  const upload = _uploads.get(message.id)
  if (!upload) return showCtx([['حذف', () => app.removeMsgNode(message.id), 'danger', MI.trash]], null, anchor)
  // A failed one says itself why it is still here.
  const wait = upload.state === 'going' ? await waitOfFile(upload) : null
  showCtx(rowsFor(upload), null, anchor, wait ? menuWords(wordsOfWait(wait)) : undefined)
}

function rowsFor(upload: Upload): ContextMenuItem[] {
  const { state, retry, remove } = upload
  if (state === 'going') return [[SAY.cancel, remove, 'danger', MI.cancel]]
  if (hasStopped(upload))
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
