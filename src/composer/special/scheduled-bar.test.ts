import { expect, test, vi } from 'vitest'
import { loadScheduledBar } from './scheduled-bar'
import { offer } from '../../core/app'
import { $ } from '../../core/dom'
import { html, nodes } from '../../core/markup'
import { S } from '../../core/state'
import type { Chat } from '../../chats/types'

test.each([
  ['had gone out by then', -1, 'این پیام همین الان فرستاده شد'],
  ['was deleted by an earlier tap whose answer got lost', 3600, undefined],
])(
  'of a scheduled message that isn’t there any more nobody says that it was sent unless it was: it %s',
  async (_, due, told) => {
    const chat = { id: 3, type: 'group' } as Chat
    Object.assign(S, { me: { id: 7 }, activeChat: chat })
    offer({ e2eeDecryptMessages: async messages => messages })
    document.body.replaceChildren(
      nodes(html`
        <div id="app"></div>
        <div id="pinbar"></div>
      `),
    )
    const scheduled = [{ id: 5, text: 'فردا', send_at: Date.now() / 1000 + due }]
    vi.stubGlobal('fetch', async (_url: string, { method }: RequestInit) => {
      if (method !== 'DELETE') return Response.json({ scheduled: scheduled.splice(0) })
      return Response.json({ error: 'این پیام دیگر نیست' }, { status: 400 })
    })
    await loadScheduledBar(chat)
    $('#schedBar')!.click()
    $('.sheet [data-id]')!.click()
    await vi.waitFor(() => expect($('#schedBar')).toBeNull())
    expect($('.toast')?.textContent).toBe(told)
  },
)
