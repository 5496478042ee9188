import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { guard } from '../../core/ui/guard'
import { toast } from '../../core/ui/toast'
import { addOwn, changeStickers } from './catalogue'

export const GIF_ADDED = 'به «گیف‌های من» اضافه شد ✅'

/** The server keeps a reference to a file that it can read; a sealed one has to be handed over opened. */
export async function saveGifFromMsg(message: Message): Promise<void> {
  const saved = await guard(async () => {
    if (!message._encFile) return changeStickers('save', { path: message.file_path, kind: 'gif' })
    const picture = await app.e2eeMediaBlob(message)
    await addOwn(new File([picture], 'saved.gif', { type: picture.type || 'image/gif' }), 'gif')
  }, 'ذخیره نشد')
  if (saved) toast(GIF_ADDED)
}
