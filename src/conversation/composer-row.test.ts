import { expect, test, vi } from 'vitest'
import type { Chat } from '../chats/types'
import { app } from '../core/app'
import { nodes } from '../core/markup'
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
