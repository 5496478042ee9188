import { expect, test, vi } from 'vitest'
import { maybeAskRecoveryCode } from './ask-for-code'
import { play } from '../../../tests/helpers/others'
import { app } from '../../core/app'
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
  play(app, { voiceRec: { active: false }, videoRec: { active: false } })
  await maybeAskRecoveryCode()
  await vi.advanceTimersByTimeAsync(20_000)
  expect($('.rc-ask')).toBeNull()
  $('.power')!.dataset.state = 'connected'
  // It would cover the news.
  await vi.advanceTimersByTimeAsync(5000)
  expect($('.rc-ask')).toBeNull()
  // Nor does it come over what is being written, or was only just.
  const field = appRoot.appendChild(document.createElement('input'))
  field.focus()
  await vi.advanceTimersByTimeAsync(20_000)
  field.blur()
  await vi.advanceTimersByTimeAsync(5000)
  expect($('.rc-ask')).toBeNull()
  await vi.advanceTimersByTimeAsync(3000)
  expect($('.rc-ask')).not.toBeNull()
  vi.useRealTimers()
})
