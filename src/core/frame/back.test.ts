import { beforeEach, expect, test, vi } from 'vitest'
import { announce, forgetAnnounced } from '../announce'
import { app } from '../app'
import { S } from '../state'
import { navBack } from './back'
import { enterShopArea, switchTab } from './dock'
import { NAV } from './nav-stack'
import { play } from '../../../tests/helpers/others'

const admin = { id: 1, public_id: 1, username: 'a', display_name: 'a', role: 'admin', avatar: '' }

beforeEach(() => {
  forgetAnnounced()
  announce({
    sections: Object.fromEntries(['home', 'store', 'wallet', 'guide', 'support'].map(tab => [tab, { draw: vi.fn() }])),
  })
  announce({ sections: { admin: { draw: vi.fn(), anyArea: true }, chats: { draw: vi.fn(), anyArea: true } } })
  play(app, { freshenChats: async () => undefined, stopChatAudio: vi.fn() })
  document
    .querySelector('#app')!
    .replaceChildren(...['annBar', 'mainView', 'nav'].map(id => Object.assign(document.createElement('div'), { id })))
  Object.assign(S, {
    me: admin,
    guest: false,
    announce: null,
    area: 'shop',
    tab: 'home',
    adminSeg: undefined,
    hiddenSections: [],
  })
  NAV.stack = []
})

test('Back returns to the console section that was left, then to the shop home', () => {
  switchTab('admin')
  S.adminSeg = 'people'
  switchTab('wallet')
  S.adminSeg = 'orders'

  expect(navBack()).toBe(true)
  expect([S.tab, S.adminSeg]).toEqual(['admin', 'people'])
  expect(navBack()).toBe(true)
  expect([S.area, S.tab]).toEqual(['shop', 'home'])
  expect(navBack()).toBe(false)
})

test('a section hidden meanwhile is skipped, the chat list never', () => {
  S.me = { ...admin, role: 'user' }
  switchTab('chat')
  switchTab('store')
  switchTab('support')
  S.hiddenSections = ['store']
  navBack()
  expect([S.area, S.tab]).toEqual(['chat', 'chats'])
})

test('only the last 30 screens are remembered, and a screen opened twice counts once', () => {
  for (let move = 0; move < 40; move++) switchTab(['store', 'wallet', 'guide'][move % 3]!)
  switchTab('store')
  const before = NAV.stack.length
  switchTab('store')
  expect([before, NAV.stack.length]).toEqual([30, 30])
})

test('a move that fails leaves the way back working', () => {
  switchTab('store')
  enterShopArea()
  announce({
    sections: {
      store: {
        draw: () => {
          throw new Error('broken')
        },
      },
    },
  })
  expect(navBack).toThrow('broken')
  expect(NAV.back).toBe(false)
})
