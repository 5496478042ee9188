import { setImmediate } from 'node:timers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Chat } from './types'
import { serverEvents } from './events'
import { changeLast, dropFromRow } from './known-chats'
import { refreshChats } from './refresh'
import { app } from '../core/app'
import { S } from '../core/state'
import type { Message } from '../conversation/types'
import { play } from '../../tests/helpers/others'

const ME = 7
const REZA = 2

const nothing = (): void => {}
const engine = { on: nothing, off: nothing, send: nothing }

/** What the server has, or what this device knows of it. */
type Threads = Map<number, Message[]>
type Marks = Pick<Chat, 'muted' | 'archived' | 'marked_unread' | 'title'> & { read: number; pinned: number }

const unreadIn = (thread: readonly Message[], read: number): number =>
  thread.filter(({ id, sender_id }) => id > read && sender_id !== ME).length

/** The same numbers for the same seed. */
const randomFrom = (seed: number) => (below: number) => {
  seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648
  return Math.floor((seed / 2_147_483_648) * below)
}

const moment = (): Promise<void> =>
  new Promise(resolve => {
    setImmediate(resolve)
  })

/** Random things happen while lists are on their way and links break. Afterwards the device has the list that the server has. */
async function live(seed: number): Promise<{ asked: number; needed: number }> {
  const random = randomFrom(seed)
  const threads: Threads = new Map()
  const marks = new Map<number, Marks>()
  let held: Threads = new Map()
  let onTheWay: [event: string, payload: object][] = []
  let lists: { answer?: string; come: (answer: Response) => void }[] = []
  let [asked, needed, newest, connected] = [0, 1, seed * 1000, true]

  const tell = (event: string, payload: object): void => {
    if (connected) onTheWay.push([event, payload])
  }
  const write = (chat_id: number): void => {
    const id = ++newest
    const sender_id = random(4) ? REZA : ME
    const message = { id, chat_id, sender_id, type: 'text', text: `${id}`, created_at: id } as Message
    threads.get(chat_id)!.push(message)
    tell('message:new', { message: { ...message } })
  }
  const begin = (): void => {
    const id = ++newest
    threads.set(id, [])
    marks.set(id, { read: 0, pinned: 0, title: `${id}`, muted: false, archived: false, marked_unread: false })
    write(id)
  }
  const list = (): Chat[] =>
    [...threads]
      .map(([id, thread]) => ({ id, last: thread[thread.length - 1], thread, ...marks.get(id)! }))
      .sort((a, b) => b.pinned - a.pinned || (b.last?.id ?? 0) - (a.last?.id ?? 0))
      .map(({ last, thread, read, pinned, ...chat }) => ({
        ...chat,
        type: 'group',
        unread: unreadIn(thread, read),
        last_read_message_id: read,
        chat_pinned: !!pinned,
        last_message: last ?? null,
      }))

  vi.stubGlobal('fetch', (url: string) => {
    if (!url.endsWith('/api/chats')) return Promise.resolve(Response.json({ online: [] }))
    asked++
    return new Promise<Response>(come => lists.push({ come }))
  })
  Object.assign(S, {
    me: { id: ME, username: 'sara' },
    chats: [],
    chatsState: 'ok',
    readSent: new Map(),
    secret: new Map(),
  })
  S.socket = { connected: true, id: `${seed}`, emit: nothing, io: { engine } } as never
  const learn = (chat: number, change: (thread: Message[]) => Message[]): void =>
    void held.set(chat, change(held.get(chat) ?? []))
  play(app, {
    arrived: async message =>
      learn(message.chat_id, thread => [...thread.filter(({ id }) => id !== message.id), message]),
    countsAsNew: ({ sender_id }) => sender_id !== ME,
    changed: async (chat, change) => {
      learn(chat, thread => thread.flatMap(message => change(message) ?? []))
      await changeLast(chat, change)
    },
    purgeMessages: async (chat, ids) => {
      learn(chat, thread => thread.filter(({ id }) => !ids.includes(id)))
      dropFromRow(chat, ids)
    },
    forgetChatHistory: async chat => learn(chat, () => []),
    endOf: async (chat, read) => {
      const thread = held.get(chat) ?? []
      return { last: thread[thread.length - 1], unread: unreadIn(thread, read) }
    },
  })

  const happen = (): void => {
    const ids = [...threads.keys()]
    const chat_id = ids[random(ids.length)]!
    const thread = threads.get(chat_id)!
    const mark = marks.get(chat_id)!
    const at = Math.max(0, thread.length - 1 - random(3))
    const message = thread[at]
    const deeds: (() => void)[] = [
      () => write(chat_id),
      () => write(chat_id),
      () => {
        if (!message) return
        thread[at] = { ...message, text: `${message.text}!`, edited_at: 1 }
        tell('message:edited', { id: message.id, chat_id, text: thread[at].text, edited_at: 1 })
      },
      () => {
        if (thread.length < 2) return
        thread.splice(at, 1)
        tell('message:deleted', { id: message!.id, chat_id })
      },
      () => {
        if (!message) return
        mark.read = Math.max(mark.read, message.id)
        mark.marked_unread = false
        tell('chat:read:self', { chat_id, message_id: message.id })
      },
      () => tell('chat:marked', { chat_id, on: (mark.marked_unread = !mark.marked_unread) }),
      () => tell('chat:updated', { chat_id, muted: (mark.muted = !mark.muted), title: (mark.title += '.') }),
      () => tell('chat:updated', { chat_id, archived: (mark.archived = !mark.archived) }),
      () => tell('chat:updated', { chat_id, chat_pinned: !!(mark.pinned = mark.pinned ? 0 : ++newest) }),
      () => {
        threads.set(chat_id, [])
        tell('chat:cleared', { chat_id })
      },
      () => {
        if (ids.length < 4) return
        // Its last message may be heard of before any list has named it.
        needed++
        threads.delete(chat_id)
        tell('chat:removed', { chat_id, reason: 'removed' })
      },
      () => {
        begin()
        needed++
      },
    ]
    deeds[random(deeds.length)]!()
  }
  const hear = async (): Promise<void> => {
    const [event, payload] = onTheWay.shift()!
    await serverEvents.find(([name]) => name === event)![1](payload as never)
  }
  /** The server writes its answer at one time, and it arrives at another. */
  const bring = (): void => {
    const next = lists[0]
    if (!next) return
    if (!next.answer) next.answer = JSON.stringify({ chats: list() })
    else lists.shift()!.come(new Response(next.answer, { headers: { 'Content-Type': 'application/json' } }))
  }

  for (let made = 0; made < 5; made++) begin()
  held = structuredClone(threads)
  onTheWay = []
  void refreshChats()
  for (let step = 0; step < 120; step++) {
    happen()
    if (onTheWay.length && random(5)) void hear()
    if (!random(4)) bring()
    if (!random(40)) {
      connected = !connected
      onTheWay = []
      if (connected) {
        Object.assign(S.socket!, { id: `${seed} ${step}` })
        held = structuredClone(threads)
        void refreshChats()
        needed++
      }
    }
    await moment()
  }
  if (!connected) {
    connected = true
    held = structuredClone(threads)
    void refreshChats()
    needed++
  }
  for (const later of [0, 2000]) {
    vi.advanceTimersByTime(later)
    while (onTheWay.length || lists.length) {
      if (onTheWay.length) void hear()
      bring()
      await moment()
    }
  }
  const told = (chats: readonly Chat[]): unknown[] =>
    chats.map(({ id, title, unread, muted, archived, chat_pinned, marked_unread, last_message }) =>
      [id, title, unread, !!muted, !!archived, !!chat_pinned, !!marked_unread, last_message?.text].join(' '),
    )
  // Where an empty chat stands only the server knows.
  const filled = (chats: readonly Chat[]): readonly Chat[] => chats.filter(({ last_message }) => last_message)
  expect(told(filled(S.chats)), `seed ${seed}`).toEqual(told(filled(list())))
  expect(new Set(told(S.chats)), `seed ${seed}`).toEqual(new Set(told(list())))
  return { asked, needed }
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  Object.assign(S, {
    guest: false,
    tab: 'home',
    officialId: 1,
    typing: new Map(),
    onlineSet: new Set(),
    activeChat: null,
  })
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('whatever happens while lists are on their way and links break: in the end the device has the server’s list, and asks for it only after a break and for new chats', async () => {
  for (let seed = 1; seed <= 30; seed++) {
    const { asked, needed } = await live(seed)
    expect(asked, `seed ${seed}`).toBeLessThanOrEqual(needed)
  }
})
