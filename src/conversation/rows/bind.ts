// What a drawn row still lacks: its words, its players, its pictures.
import type { Message } from '../types'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { S } from '../../core/state'
import { linkPreviewFor } from './link-preview'
import { renderFormatted } from './words'

/**
 * Completes every row in `root`, once after it was drawn; before it goes into the page is the quickest.
 * The rows' messages must be in the list by then, or their words stay out.
 */
export function bindRows(root: ParentNode, messages: readonly Message[] = S.messages): void {
  const byId = new Map(messages.map(message => [message.id, message]))
  for (const row of $$('.msg', root)) {
    const message = byId.get(Number(row.dataset.id))
    if (message) bindRow(row, message)
  }
}

export function bindRow(row: HTMLElement, message: Message): void {
  // The room for the stamp stands in the holder already; the words go before it.
  if (message.text) $('.bubble > .text', row)?.prepend(renderFormatted(message.text))
  for (const box of $$('.voice', row)) app.setupVoicePlayer(box)
  for (const box of $$('.vnote', row)) app.setupVnote(box)
  if (message.pending && !message.cid) app.drawUpload(row, message)
  app.observeMedia(row)
  void linkPreviewFor(row, message)
}
