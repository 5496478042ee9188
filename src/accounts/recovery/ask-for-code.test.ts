import { expect, test, vi } from 'vitest'
import { maybeAskRecoveryCode } from './ask-for-code'
import { E2EE } from '../keys/e2ee'
import { $, appRoot } from '../../core/dom'
import { fill, html } from '../../core/markup'
import { S, type User } from '../../core/state'

test('the card about the recovery code waits until a buyer has connected, and seen it', async () => {
  vi.useFakeTimers()
  vi.spyOn(E2EE, 'ready').mockReturnValue(true)
  vi.stubGlobal('fetch', async () => Response.json({ has: false }))
  S.me = { id: 1 } as User
  fill(
    appRoot,
    html`
      <div class="power" data-state="connecting"></div>
    `,
  )
  await maybeAskRecoveryCode()
  await vi.advanceTimersByTimeAsync(20_000)
  expect($('.rc-ask')).toBeNull()
  $('.power')!.dataset.state = 'connected'
  // It would cover the news.
  await vi.advanceTimersByTimeAsync(6000)
  expect($('.rc-ask')).toBeNull()
  await vi.advanceTimersByTimeAsync(6000)
  expect($('.rc-ask')).not.toBeNull()
  vi.useRealTimers()
})
