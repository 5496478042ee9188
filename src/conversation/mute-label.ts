import type { Chat } from '../chats/types'
import { html, type Markup } from '../core/markup'
import { I } from '../core/ui/icons'

/** What the button under a channel that one only reads does next. */
export const muteLabel = ({ muted }: Pick<Chat, 'muted'>): Markup =>
  muted
    ? html`
        ${I.bell}صدادار کردن
      `
    : html`
        ${I.belloff}بی‌صدا کردن
      `
