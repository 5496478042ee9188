import { expect, test, vi } from 'vitest'
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { S } from '../../core/state'
import { toastText } from '../composer.fixture'
import { attachSheet } from './attach-sheet'
import { play } from '../../../tests/helpers/others'

const FILES = ['گالری', 'دوربین', 'فایل', 'موسیقی']

test.each<[what: string, chat: Partial<Chat>, missing: string[], dimmed: string[], says: string]>([
  [
    'a secret chat takes no file, but places and people',
    { type: 'private', secret: 1 },
    ['نظرسنجی', 'زمان‌بندی'],
    FILES,
    'در گفتگوی مخفی فعلاً فقط متن ارسال می‌شود',
  ],
  [
    'a group without media takes words',
    { type: 'group', members_can_media: 0 },
    [],
    [...FILES, 'نظرسنجی', 'موقعیت', 'مخاطب'],
    'ارسال رسانه در این گروه مجاز نیست',
  ],
  ['its owner sends everything', { type: 'group', members_can_media: 0, my_role: 'owner' }, [], [], ''],
])('%s', (_, chat, missing, dimmed, says) => {
  document.body.replaceChildren()
  app.isSecretChat = one => !!one.secret
  attachSheet({ id: 3, ...chat } as Chat)
  const tiles = $$('.attach > button')
  const off = tiles.filter(tile => tile.getAttribute('aria-disabled') === 'true')
  expect([tiles.length, off.map(({ textContent }) => textContent)]).toEqual([9 - missing.length, dimmed])
  for (const tile of off) {
    tile.click()
    expect([toastText(), !!$('.attach')], 'it says why, and the sheet stays').toEqual([says, true])
  }
})

test('a photo goes to the chat in which it was asked for, though a notice led to another one while the picker was open', async () => {
  document.body.replaceChildren()
  const [asked, other] = [{ id: 3, type: 'private' } as Chat, { id: 4, type: 'private' } as Chat]
  play(app, {
    isSecretChat: () => false,
    openChat: async id => {
      S.activeChat = id === asked.id ? asked : null
    },
  })
  S.activeChat = asked
  attachSheet(asked)
  $$('.attach > button')[0]!.click()
  const picker = $<HTMLInputElement>('#filePicker')!
  S.activeChat = other
  Object.defineProperty(picker, 'files', { value: [new File(['x'], 'a.jpg', { type: 'image/jpeg' })] })
  picker.dispatchEvent(new Event('change'))
  await vi.waitFor(() => expect($('#mcOv')).not.toBeNull())
  expect(S.activeChat).toBe(asked)
})
