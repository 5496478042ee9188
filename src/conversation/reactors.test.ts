import { expect, test, vi } from 'vitest'
import { reactorsSheet } from './reactors'
import type { Message } from './types'
import { app } from '../core/app'
import { S } from '../core/state'

const $ = (selector: string): HTMLElement => document.querySelector<HTMLElement>(selector)!
const message = (id: number, reactions: [emoji: string, user: number][]): Message =>
  ({
    id,
    reactions: reactions.map(([emoji, user_id]) => ({ emoji, user_id, display_name: `نفر ${user_id}` })),
  }) as Message

test('who reacted: the pressed emoji first, then by number; others open their profile', () => {
  const opened = vi.fn()
  app.openUserProfile = opened
  S.me = { id: 1, display_name: 'سارا' } as typeof S.me
  S.messages = [
    message(7, [
      ['😂', 2],
      ['😂', 3],
      ['👍', 1],
      ['❤️', 4],
      ['😂', 5],
      ['❤️', 6],
      ['❤️', 8],
    ]),
  ]
  reactorsSheet(7, '👍')
  expect([...document.querySelectorAll('.reactors-head')].map(head => head.textContent)).toEqual(['👍۱', '😂۳', '❤️۳'])
  expect($('.reactors').textContent).toContain('شما')
  expect($('.reactors').querySelector('button')).toBeNull()
  $('[data-user="2"]').click()
  expect(opened).toHaveBeenCalledWith(2)
  expect($('.sheet')).toBeNull()

  S.activeChat = { id: 5, type: 'private', secret: 1 } as typeof S.activeChat
  reactorsSheet(7, '👍')
  $('[data-user="2"]').click()
  expect(opened).toHaveBeenLastCalledWith(2, 5)
})
