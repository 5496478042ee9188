// Everything that a message can carry besides typed words.
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { attributes, html, type Markup } from '../../core/markup'
import { I, icon, MI, SET_IC } from '../../core/ui/icons'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { confirmMedia } from './confirm-media'
import { confirmMediaBatch } from './confirm-batch'
import { composerOf } from '../field'
import { groupMediaOff, mediaRefused } from '../media-gates'
import { backIn, pickFile } from './pick-file'
import { sendContactCard } from '../special/contact-card'
import { sendLocation } from '../special/place'
import { createPollSheet } from '../special/poll'
import { scheduleSheet } from '../special/schedule'
import { selfDestructSheet } from '../special/vanishing'
import './attach-sheet.css'

interface Tile {
  label: string
  icon: Markup
  tone: string
  /** This chat doesn't take it: the tile is dimmed, and a tap says why. */
  refused?: boolean
  run: () => void
}

export function attachSheet(chat: Chat): void {
  const tiles = tilesFor(chat)
  sheet(
    html`
      <h2 class="spoken">پیوست</h2>
      <div class="attach">
        ${tiles.map(
          ({ label, icon: sign, tone, refused }, at) => html`
            <button class="${tone}" data-at="${at}" ${refused && attributes` aria-disabled="true"`}>
              <span class="mark-box">${sign}</span>
              ${label}
            </button>
          `,
        )}
      </div>
    `,
    panel => {
      panel.onclick = ({ target }) => {
        const at = (target as Element).closest<HTMLElement>('[data-at]')?.dataset.at
        if (!at) return
        const { refused, run } = tiles[Number(at)]!
        if (!refused) closeSheet()
        run()
      }
    },
  )
}

function tilesFor(chat: Chat): Tile[] {
  const secret = app.isSecretChat(chat)
  const off = groupMediaOff(chat)
  const pick = (open: () => void): Pick<Tile, 'refused' | 'run'> => ({
    refused: secret || off,
    run: () => {
      if (!mediaRefused(chat)) open()
    },
  })
  /** For tiles that send no file (a place, a poll, a contact): a secret chat takes them like words, a group without media refuses them. */
  const special = (make: (chat: Chat) => unknown): Pick<Tile, 'refused' | 'run'> => ({
    refused: off,
    run: () => {
      if (!off || !mediaRefused(chat)) make(chat)
    },
  })
  const words = composerOf(chat.id)?.field.value
  return [
    {
      label: 'گالری',
      icon: icon('image'),
      tone: 'violet',
      ...pick(() => pickFile('image/*,video/*', backIn(chat, takeFiles), true)),
    },
    {
      label: 'دوربین',
      icon: icon('camera'),
      tone: 'pink',
      ...pick(() => pickFile('image/*', backIn(chat, confirmMedia), false, 'environment')),
    },
    { label: 'فایل', icon: I.file, tone: 'blue', ...pick(() => pickFile('*/*', backIn(chat, confirmMedia))) },
    {
      label: 'موسیقی',
      icon: icon('music'),
      tone: 'orange',
      ...pick(() => pickFile('audio/*', backIn(chat, confirmMedia))),
    },
    ...(secret
      ? []
      : [
          { label: 'نظرسنجی', icon: SET_IC.chart, tone: 'green', ...special(createPollSheet) },
          { label: 'زمان‌بندی', icon: icon('clock'), tone: 'violet', run: () => scheduleSheet(chat, words) },
        ]),
    { label: 'موقعیت', icon: icon('map-pin'), tone: 'pink', ...special(sendLocation) },
    { label: 'مخاطب', icon: I.profile, tone: 'blue', ...special(sendContactCard) },
    { label: 'خودسوز', icon: MI.fire, tone: 'orange', run: () => selfDestructSheet(chat, words) },
  ]
}

function takeFiles(files: File[]): void {
  if (files.length > 1) confirmMediaBatch(files)
  else confirmMedia(files[0]!)
}
