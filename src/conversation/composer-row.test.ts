import { expect, test, vi } from 'vitest'
import type { Chat } from '../chats/types'
import { app } from '../core/app'
import { $ } from '../core/dom'
import { nodes } from '../core/markup'
import { S } from '../core/state'
import { belowMarkup, drawBelow } from './below-thread'
import { composerMarkup, showComposerBlocked } from './composer-row'
import { play } from '../../tests/helpers/others'

test.each([
  [5, 'leave'],
  [0, 'cancel'],
] as const)('%i s recorded for somebody who is blocked: %s', (seconds, what) => {
  const recorder = { elapsed: () => seconds, leave: vi.fn(), cancel: vi.fn() }
  play(app, { voiceRec: recorder, videoRec: { elapsed: () => 0, cancel: vi.fn() }, _composer: null })
  document.body.replaceChildren(nodes(composerMarkup({ type: 'private' } as Chat)))
  showComposerBlocked(true)
  expect([recorder.leave.mock.calls.length, recorder.cancel.mock.calls.length]).toEqual(
    what === 'leave' ? [1, 0] : [0, 1],
  )
})

test('when only managers may write any more, the field goes and the way to the end stays', () => {
  const chat = { id: 3, type: 'group', my_role: 'member', members_can_post: true } as Chat
  Object.assign(S, { activeChat: chat, editMsg: { id: 1 } })
  play(app, { draftKeyOf: () => '', draftOf: () => '', voiceRec: { leave: vi.fn() }, videoRec: { leave: vi.fn() } })
  document.body.replaceChildren(nodes(belowMarkup(chat)))
  const down = $('#scrollDown')
  expect($('#composer')).not.toBeNull()
  chat.members_can_post = false
  drawBelow()
  expect([$('#composer'), $('#scrollDown') === down, S.editMsg]).toEqual([null, true, null])
  S.activeChat = null
})
