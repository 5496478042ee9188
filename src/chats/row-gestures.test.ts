import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Chat } from './types'
import { rowMenu } from './late-row-menu'
import { renderChatList } from './list'
import { renderChatsTab } from './tab'
import { app } from '../core/app'
import { $, $$ } from '../core/dom'
import { S } from '../core/state'
import { play } from '../../tests/helpers/others'

const openChat = vi.fn()
const view = document.createElement('main')
view.id = 'mainView'
document.body.append(view)
// happy-dom lays nothing out.
Object.defineProperty(HTMLElement.prototype, 'offsetWidth', { get: () => 400, configurable: true })

// It comes after the first screen.
beforeAll(() => rowMenu.load())

let asked: string[]
let chats: Chat[]
let answer: () => Promise<unknown>

const MINE = 1
const OFFICIAL = 2
const SAVED = 3
const SECRET = 4
const ARCHIVED = 5

beforeEach(() => {
  vi.useFakeTimers()
  // What a gesture leaves behind lasts longer than a test.
  vi.advanceTimersByTime(10_000)
  vi.spyOn(performance, 'now').mockImplementation(() => Date.now())
  asked = []
  answer = async () => ({})
  chats = [
    { id: MINE, type: 'private', title: 'رضا', peer_id: 9 },
    { id: OFFICIAL, type: 'channel', title: 'رسمی' },
    { id: SAVED, type: 'saved', title: 'ذخیره' },
    { id: SECRET, type: 'private', title: 'مخفی', secret: 1 },
    { id: ARCHIVED, type: 'group', title: 'قدیمی', archived: 1 },
  ]
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    if (url.endsWith('/chats')) return Response.json({ chats: structuredClone(chats) })
    asked.push(`${url.slice('/api/chats/'.length)} ${body as string}`)
    return Response.json(await answer())
  })
  Object.assign(S, {
    me: { id: 7, username: 'sara', display_name: 'سارا' },
    guest: false,
    tab: 'chats',
    chatFilter: 'all',
    chatsState: 'ok',
    contacts: [],
    officialId: OFFICIAL,
    activeChat: null,
    typing: new Map(),
    secret: new Map(),
    chats: structuredClone(chats),
    _listSwipe: false,
    _listDirty: false,
  })
  play(app, {
    typingLabel: () => '',
    draftKeyOf: String,
    openChat,
    rejectSecretChat: vi.fn(),
    E2EE_REQUIRED: () => true,
  })
  document.documentElement.dir = 'rtl'
  view.style.direction = 'rtl'
  $('#ctxOverlay')?.remove()
  $('.toast')?.remove()
  renderChatsTab(view)
  openChat.mockClear()
})

const rowOf = (id: number): HTMLElement => $(`#chatList [data-chat="${id}"]`)!
function touch(row: HTMLElement, kind: string, x = 100, y = 100): Event {
  const event = Object.assign(new Event(`touch${kind}`, { bubbles: true, cancelable: true }), {
    touches: kind === 'end' ? [] : [{ clientX: x, clientY: y }],
  })
  row.dispatchEvent(event)
  return event
}
const menu = (): string[] => $$('.ctx-row').map(row => row.textContent)
function swipe(id: number, across: number, down = 0): void {
  const row = rowOf(id)
  touch(row, 'start')
  touch(row, 'move', 100 + across, 100 + down)
  touch(row, 'end')
}

test.each<[string, number, number, number, boolean]>([
  ['too short', MINE, 116, 0, false],
  ['far enough', MINE, 124, 0, true],
  ['the other way', MINE, -200, 0, false],
  ['not flat enough', MINE, 200, 130, false],
  ['the official channel', OFFICIAL, 200, 0, false],
  ['saved messages', SAVED, 200, 0, false],
  ['a secret chat', SECRET, 200, 0, false],
])('a swipe archives: %s', async (_, id, across, down, archives) => {
  swipe(id, across, down)
  await vi.advanceTimersByTimeAsync(0)
  expect(asked).toEqual(archives ? [`${id}/archive {"archived":true}`] : [])
  await vi.advanceTimersByTimeAsync(300)
  expect([S._listSwipe, $('.archive-strip'), $('.swiping')]).toEqual([false, null, null])
})

test('a second swipe before the first has landed does nothing; a tap on the notice brings the chat back', async () => {
  let land: (answer: object) => void
  answer = () =>
    new Promise(resolve => {
      land = resolve
    })
  swipe(MINE, 200)
  await vi.advanceTimersByTimeAsync(300)
  swipe(MINE, 200)
  await vi.advanceTimersByTimeAsync(300)
  chats[0]!.archived = 1
  land!({})
  await vi.advanceTimersByTimeAsync(0)
  expect([asked.length, rowOf(MINE)]).toEqual([1, null])

  answer = async () => {
    chats[0]!.archived = 0
    return {}
  }
  $('.toast')!.click()
  await vi.advanceTimersByTimeAsync(0)
  expect([asked.at(-1), rowOf(MINE)?.dataset.chat, $('.toast')!.textContent]).toEqual([
    `${MINE}/archive {"archived":false}`,
    '1',
    'از بایگانی بیرون آمد',
  ])
})

test('what changes under a finger is drawn when the row is back', async () => {
  const row = rowOf(MINE)
  touch(row, 'start')
  touch(row, 'move', 150)
  S.chats[0]!.unread = 3
  renderChatList()
  expect(rowOf(MINE)).toBe(row)
  touch(row, 'end')
  await vi.advanceTimersByTimeAsync(300)
  expect(rowOf(MINE).textContent).toContain('۳')
})

test('held still a row opens its menu, once, and neither the lift nor what follows it is a tap', async () => {
  const row = rowOf(MINE)
  touch(row, 'start')
  await vi.advanceTimersByTimeAsync(400)
  // Android's own long press.
  const system = new MouseEvent('contextmenu', { bubbles: true, cancelable: true })
  row.dispatchEvent(system)
  await vi.advanceTimersByTimeAsync(0)
  const opened = $('#ctxOverlay')
  await vi.advanceTimersByTimeAsync(300)
  expect([system.defaultPrevented, opened === $('#ctxOverlay'), menu().length]).toEqual([true, true, 7])
  expect(touch(row, 'end').defaultPrevented).toBe(true)
  const tap = (): boolean => row.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  tap()
  expect(openChat).not.toHaveBeenCalled()
  vi.advanceTimersByTime(800)
  tap()
  expect(openChat).toHaveBeenCalledOnce()
})

test.each([
  ['scrolling', 0, 20],
  ['lifting', 0, 0],
])('%s ends the long press', async (what, across, down) => {
  const row = rowOf(MINE)
  touch(row, 'start')
  touch(row, what === 'lifting' ? 'end' : 'move', 100 + across, 100 + down)
  await vi.advanceTimersByTimeAsync(1000)
  expect(menu()).toEqual([])
})

test('a row that is drawn anew under a finger opens no menu after the lift', async () => {
  const row = rowOf(MINE)
  touch(row, 'start')
  row.remove()
  touch(row, 'end')
  await vi.advanceTimersByTimeAsync(1000)
  expect(menu()).toEqual([])
})
