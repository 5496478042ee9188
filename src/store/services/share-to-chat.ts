import { app } from '../../core/app'
import { sendToChatSheet } from '../../core/frame/send-to-chat'

/** Hands a text of the shop, an invoice for one, to a chat. */
export function shareToChatPicker(text: string): void {
  sendToChatSheet({
    title: 'ارسال در چت به…',
    none: 'گفتگویی ندارید',
    sent: 'ارسال شد ✅',
    send: async (chat, cid) => {
      const sealed = await app.e2eeSeal(chat, text)
      return sealed && app.emitSend({ chat_id: chat.id, type: 'text', ...sealed, cid })
    },
  })
}
