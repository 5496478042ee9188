import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from './types'
import { removeMsgNode, rerenderMsg } from './patch'
import { $, $$ } from '../core/dom'
import { offer } from '../core/app'
import { nodes } from '../core/markup'
import { S } from '../core/state'
import { bindRows } from './rows/bind'
import { ME, openTestChat, said } from './rows/rows.fixture'
import { threadMarkup } from './rows/thread-markup'

const renderMessages = vi.fn()

function draw(...messages: Message[]): HTMLElement {
  const thread = document.createElement('div')
  thread.id = 'messages'
  S.messages = messages
  thread.append(nodes(threadMarkup(messages)))
  bindRows(thread)
  document.body.replaceChildren(thread)
  return thread
}
const row = ({ id }: Message): HTMLElement => document.getElementById(`msg-${id}`)!

beforeEach(() => {
  openTestChat('group')
  renderMessages.mockClear()
  offer({ renderMessages, refreshChats: vi.fn() })
})

test('a changed message is drawn again with its words, its place in the run and its selection', () => {
  const [first, second] = [said(), said({ sender_id: 3 })]
  draw(first, second, said({ sender_id: 3 }))
  S.selected = new Set([second.id])
  second.text = 'از **نو**'
  rerenderMsg(second)
  expect($('.text b', row(second))!.textContent).toBe('نو')
  expect(row(second).matches('.grp-first.selected')).toBe(true)
  expect($('.sender', row(second))).not.toBeNull()

  S.activeChat = { id: 99, type: 'private', title: '' }
  second.text = 'برای گفتگوی دیگر'
  rerenderMsg(second)
  expect($('.text', row(second))!.textContent).toContain('نو')
})

test('a film that moves in a quote keeps nothing from being drawn again', () => {
  const reply = said({ sender_id: ME, text: 'پیش' })
  draw(reply)
  const film = document.createElement('video')
  const quote = document.createElement('button')
  Object.defineProperty(film, 'paused', { value: false })
  quote.append(film)
  $('.bubble', row(reply))!.prepend(quote)
  // As it was while the message waited.
  row(reply).dataset.id = '-5'
  reply.text = 'پس'
  rerenderMsg(reply)
  expect([row(reply).dataset.id, $('.text', row(reply))!.textContent]).toEqual([
    String(reply.id),
    expect.stringContaining('پس'),
  ])
})

test('a note goes on playing while its ticks and reactions change', () => {
  const note = said({ sender_id: ME, type: 'voice', text: 'کپشن', file_path: '/uploads/n.webm' })
  draw(note)
  const box = $('.voice', row(note))
  Object.assign(S, { _npId: note.id, _npAudio: { paused: false } })
  Object.assign(note, { read: 1, reactions: [{ emoji: '👍', user_id: 2 }] })
  rerenderMsg(note)
  expect($('.voice', row(note))).toBe(box)
  expect($('.tick.read', row(note))).not.toBeNull()
  expect($('.stamp-pad .tick.read', row(note)), 'the words keep its room').not.toBeNull()
  expect($$('.reaction', row(note))).toHaveLength(1)
  note.reactions = []
  rerenderMsg(note)
  expect($('.reaction', row(note))).toBeNull()

  S._npAudio = null
  rerenderMsg(note)
  expect($('.voice', row(note))).not.toBe(box)
})

test('a picture on the screen is not loaded again, unless its file has changed', () => {
  const photo = said({ type: 'image', text: 'کپشن', file_path: '/uploads/a.jpg' })
  draw(photo)
  const loaded = $('.media', row(photo))!
  loaded.classList.add('hy-done')
  photo.pinned = 1
  rerenderMsg(photo)
  expect($('.media', row(photo))).toBe(loaded)
  photo.file_path = '/uploads/b.jpg'
  rerenderMsg(photo)
  expect($('.media', row(photo))).not.toBe(loaded)
})

test('a photo that is about to be opened by keyboard keeps the focus while its reactions come in', () => {
  const photo = said({ type: 'image', text: '', file_path: '/uploads/a.jpg' })
  draw(photo)
  const before = row(photo)
  $('.media-open', before)!.focus()
  photo.reactions = [{ emoji: '👍', user_id: 2 }]
  rerenderMsg(photo)
  expect(row(photo)).not.toBe(before)
  expect(document.activeElement).toBe($('.media-open', row(photo)))
})

test('what joins or leaves an album has the thread drawn again; a reaction in it just its own tile', () => {
  const photos = [1, 2, 3].map(() => said({ type: 'image', text: '', file_path: '/uploads/a.jpg' }))
  draw(...photos)
  photos[1]!.reactions = [{ emoji: '👍', user_id: 2 }]
  rerenderMsg(photos[1]!)
  expect(renderMessages).not.toHaveBeenCalled()
  expect(row(photos[1]!).matches('.album > .half')).toBe(true)
  photos[1]!.text = 'حالا کپشن دارد'
  rerenderMsg(photos[1]!)
  expect(renderMessages).toHaveBeenCalledWith({ hold: true })
})

test('a removed message takes its day along and hands its name to the next', () => {
  const day = 86_400
  const [first, second] = [said(), said()]
  const alone = said({ created_at: second.created_at + day })
  const last = said({ created_at: second.created_at + 2 * day })
  const thread = draw(first, second, alone, last)
  expect($('.sender', row(second))).toBeNull()
  removeMsgNode(first.id)
  removeMsgNode(alone.id)
  expect($('.sender', row(second))).not.toBeNull()
  expect($$('.day-line', thread)).toHaveLength(2)
  expect(S.messages).toEqual([second, last])
  removeMsgNode(second.id)
  removeMsgNode(last.id)
  expect(renderMessages).toHaveBeenCalledTimes(1)
})
