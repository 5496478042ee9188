import { expect, test } from 'vitest'
import { leaveChat } from './leave-chat'
import { app } from '../core/app'
import { S } from '../core/state'
import { play } from '../../tests/helpers/others'

test('in a chat the picker goes first, then the edit, then the reply, then the chat, whose row says so at once', () => {
  document.body.append(Object.assign(document.createElement('textarea'), { id: 'msgInput' }))
  const steps: string[] = []
  let open = true
  Object.assign(S, { activeChat: { id: 1 }, editMsg: {}, replyTo: {} })
  play(app, {
    _composer: {
      pickerOpen: () => open,
      closePicker: () => {
        open = false
        steps.push('picker')
      },
    },
    clearEdit: () => {
      S.editMsg = null
      steps.push('edit')
    },
    clearReply: () => {
      S.replyTo = null
      steps.push('reply')
    },
    stopChatAudio: () => undefined,
    syncSecureFlag: () => undefined,
    patchChat: (id: number) => steps.push(`row ${id}, open: ${!!S.activeChat}`),
    refreshChats: async () => undefined,
  })
  while (leaveChat());
  expect(steps).toEqual(['picker', 'edit', 'reply', 'row 1, open: false'])
  expect(S.activeChat).toBeNull()
})
