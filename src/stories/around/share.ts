import type { Story } from '../types'
import type { SealedText } from '../../accounts/sealing/seal'
import { join } from '../steps'
import { app } from '../../core/app'
import { sendToChatSheet } from '../../core/frame/send-to-chat'

/** Passes a story on to a chat. */
function shareStoryPicker({ type, caption, file_path }: Story): void {
  sendToChatSheet({
    title: 'هم‌رسانی استوری به…',
    none: 'گفتگویی نداری',
    sent: 'هم‌رسانی شد ✅',
    // A picture or a video goes as the open file that it is, which a secret chat never takes.
    takes: chat => type === 'text' || !app.isSecretChat(chat),
    send: async (chat, cid) => {
      const content: SealedText | null = type === 'text' ? await app.e2eeSeal(chat, caption) : { text: caption }
      return content && app.emitSend({ chat_id: chat.id, type, ...content, ...(type !== 'text' && { file_path }), cid })
    },
  })
}

join({ shareStoryPicker })
