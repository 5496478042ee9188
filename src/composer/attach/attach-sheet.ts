// Everything that a message can carry besides typed words.
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { html, type Markup } from '../../core/markup'
import { I, icon, MI } from '../../core/ui/icons'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { confirmMedia } from './confirm-media'
import { confirmMediaBatch } from './confirm-batch'
import { groupMediaOff, isSecretChat, MEDIA_OFF, mediaRefused } from '../media-gates'
import { pickFile } from './pick-file'
import './attach-sheet.css'

type Way = (() => unknown) | false | undefined

interface Tile {
  label: string
  icon: Markup
  tone: string
  /** Why nothing comes of it in this chat; it says so when tapped. */
  refused?: boolean
  /** None where what it leads to doesn't exist. */
  run: Way
}

export function attachSheet(chat: Chat, field: HTMLTextAreaElement): void {
  const tiles = tilesFor(chat, field).filter(({ run }) => run)
  sheet(html`<h2 class="spoken">پیوست</h2><div class="attach">${tiles.map(({ label, icon: sign, tone, refused }, at) =>
    html`<button class="${tone}" data-at="${at}"${refused && html` aria-disabled="true"`}><span class="mark-box">${sign}</span>${label}</button>`)}</div>`, panel => {
    panel.onclick = ({ target }) => {
      const at = (target as Element).closest<HTMLElement>('[data-at]')?.dataset.at
      if (!at) return
      const { refused, run } = tiles[Number(at)]!
      if (!refused) closeSheet()
      if (run) run()
    }
  })
}

function tilesFor(chat: Chat, field: HTMLTextAreaElement): Tile[] {
  const secret = isSecretChat(chat), off = groupMediaOff(chat)
  const pick = (open: () => void): Pick<Tile, 'refused' | 'run'> => ({ refused: secret || off, run: () => { if (!mediaRefused(chat)) open() } })
  /** What the server counts as media, though no file goes up. */
  const counted = (open: Way): Pick<Tile, 'refused' | 'run'> => ({
    refused: off, run: open && (() => { if (off) toast(MEDIA_OFF); else open() }),
  })
  return [
    { label: 'گالری', icon: icon('image'), tone: 'violet', ...pick(() => pickFile('image/*,video/*', takeFiles, true)) },
    { label: 'دوربین', icon: icon('camera'), tone: 'pink', ...pick(() => pickFile('image/*', confirmMedia, false, 'environment')) },
    { label: 'فایل', icon: I.file, tone: 'blue', ...pick(() => pickFile('*/*', confirmMedia)) },
    { label: 'موسیقی', icon: icon('music'), tone: 'orange', ...pick(() => pickFile('audio/*', confirmMedia)) },
    { label: 'نظرسنجی', icon: icon('chart-no-axes-column'), tone: 'green', ...counted(!secret && app.createPollSheet && (() => app.createPollSheet?.(chat))) },
    { label: 'زمان‌بندی', icon: icon('clock'), tone: 'blue', run: !secret && app.scheduleSheet && (() => app.scheduleSheet?.(chat, field.value)) },
    { label: 'موقعیت', icon: icon('map-pin'), tone: 'green', ...counted(app.sendLocation && (() => app.sendLocation?.(chat))) },
    { label: 'مخاطب', icon: I.profile, tone: 'violet', ...counted(app.sendContactCard && (() => app.sendContactCard?.(chat))) },
    { label: 'خودسوز', icon: MI.fire, tone: 'orange', run: app.selfDestructSheet && (() => app.selfDestructSheet?.(chat, field.value)) },
  ]
}

function takeFiles(files: File[]): void {
  if (files.length > 1) confirmMediaBatch(files)
  else confirmMedia(files[0]!)
}
