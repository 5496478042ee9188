import { beforeEach, expect, test, vi } from 'vitest'
import { announce, forgetAnnounced } from '../announce'
import { app } from '../app'
import { $, $$ } from '../dom'
import { GUEST_ME, S } from '../state'
import { renderNav, switchTab } from './dock'
import { NAV } from './nav-stack'
import { play } from '../../../tests/helpers/others'

const person = { id: 1, public_id: 1, username: 'a', display_name: 'a', role: 'user', avatar: '' }

beforeEach(() => {
  forgetAnnounced()
  play(app, { freshenChats: async () => undefined, stopChatAudio: vi.fn() })
  announce({ sections: { home: { draw: vi.fn() }, store: { draw: vi.fn() } } })
  document
    .querySelector('#app')!
    .replaceChildren(...['annBar', 'mainView', 'nav'].map(id => Object.assign(document.createElement('div'), { id })))
  Object.assign(S, {
    me: person,
    guest: false,
    announce: null,
    area: 'shop',
    tab: 'home',
    hiddenSections: [],
    maintSections: [],
    maintMsg: '',
    chats: [],
  })
  NAV.stack = []
})

const words = (): string => $('#mainView')!.textContent

test('the badge counts what is neither muted nor archived, and leaves its button under whoever listens', () => {
  S.chats = [{ unread: 3, muted: 1 }, { unread: 2, archived: 1 }, { unread: 4 }] as typeof S.chats
  renderNav()
  const badge = $('#nav .badge')!
  expect([badge.textContent, badge.hidden]).toEqual(['۴', false])
  S.chats.pop()
  renderNav()
  expect([badge.isConnected, badge.hidden]).toEqual([true, true])
})

test('a section begins at its heading, unless something in it or beside it has the focus', async () => {
  announce({
    sections: {
      wallet: { draw: view => view.append(document.createElement('h1')) },
      support: {
        draw: view => {
          view.append(document.createElement('h1'), document.createElement('input'))
          $('input', view)!.focus()
        },
      },
    },
  })
  const opened = async (tab: string): Promise<string> => {
    switchTab(tab)
    await Promise.resolve()
    return document.activeElement!.localName
  }
  expect([await opened('wallet'), await opened('support'), await opened('store')]).toEqual(['h1', 'input', 'main'])
  $('#nav [data-tab="wallet"]')!.focus()
  expect(await opened('wallet')).toBe('button')
})

test.each([
  ['user', 4, true, 'home'],
  ['admin', 5, false, 'store'],
])('a hidden store, for role %s', (role, items, even, opened) => {
  S.me = { ...person, role }
  S.hiddenSections = ['store']
  switchTab('store')
  expect([$$('#nav button').length, $('#nav')!.classList.contains('even'), S.tab]).toEqual([items, even, opened])
})

test("a section under maintenance says so, in the administrator's words", () => {
  Object.assign(S, { maintSections: ['configs'], maintMsg: 'تا <b>فردا</b>' })
  const drawn = vi.fn()
  announce({ sections: { myconfigs: { draw: drawn, maintained: ['configs', 'کانفیگ‌های من'] } } })
  switchTab('myconfigs')
  expect(words()).toContain('کانفیگ‌های من موقتاً در دست تعمیر است')
  expect(words()).toContain('تا <b>فردا</b>')
  expect(drawn).not.toHaveBeenCalled()
})

test('a guest sees what the chats offer, even under maintenance, and lands in them once signed in', () => {
  Object.assign(S, { me: GUEST_ME, guest: true, maintSections: ['chat'] })
  let signedIn: (() => void) | undefined
  app.switchTab = switchTab
  app.requireAuth = (reason, then) => {
    expect(reason).toBe('chat')
    signedIn = then
  }
  announce({
    sections: {
      chats: {
        draw: view => {
          view.textContent = 'the chats'
        },
        anyArea: true,
      },
    },
  })
  $('#nav')!.replaceChildren()
  renderNav()
  $('#nav [data-tab="chat"]')!.click()
  expect(words()).toContain('چتِ خصوصی، گروه و کانال')

  $('#mainView [data-join]')!.click()
  Object.assign(S, { me: person, guest: false, maintSections: [] })
  signedIn!()
  expect(words()).toBe('the chats')
})

test('a late answer does not draw over the section opened since', async () => {
  let answer!: (text: string) => void
  const late = new Promise<string>(resolve => {
    answer = resolve
  })
  announce({
    sections: {
      wallet: {
        draw: view =>
          void late.then(text => {
            view.textContent = text
          }),
      },
      support: {
        draw: view => {
          view.textContent = 'support'
        },
      },
    },
  })
  switchTab('wallet')
  switchTab('support')
  answer('wallet')
  await late
  expect(words()).toBe('support')
})

test('the poll of the console ends with it', () => {
  announce({ sections: { admin: { draw: vi.fn(), anyArea: true }, support: { draw: vi.fn() } } })
  S.adminTimer = setInterval(() => {
    /* a poll */
  }, 5000)
  const poll = vi.spyOn(globalThis, 'clearInterval')
  switchTab('admin')
  expect(S.adminTimer).toBeDefined()
  const { adminTimer } = S
  switchTab('support')
  expect(poll).toHaveBeenCalledWith(adminTimer)
})

test('the second half of a double tap reaches only the section that was tapped, not what has opened over it or in its place', () => {
  switchTab('store')
  const list = $('#mainView')!
  const heard: string[] = []
  const button = (name: string): HTMLElement =>
    Object.assign(document.createElement('button'), { onclick: () => heard.push(name) })
  const row = button('row')
  const over = button('over')
  list.append(row)
  document.body.append(over)
  const tap = (on: HTMLElement, clientX = 500): boolean =>
    on.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1, clientX }))
  tap(row)
  tap(over)
  tap(over, 600)
  tap(row)
  switchTab('home')
  $('#mainView')!.append(over)
  tap(over)
  // A slow phone hears late that the finger has left.
  over.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true, clientX: 500 }))
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000)
  tap(over)
  now.mockRestore()
  expect(heard).toEqual(['row', 'over', 'row'])
  over.remove()
})
