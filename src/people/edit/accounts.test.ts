import { expect, test, vi } from 'vitest'
import { accountsSheet } from './accounts'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { S, type User } from '../../core/state'
import { play } from '../../../tests/helpers/others'

test('in a call nobody changes the account: the page would load anew, and the others wait in vain', async () => {
  S.me = { id: 1, username: 'sara', display_name: 'سارا', avatar: '' } as User
  let calling = true
  const signsIn = vi.fn()
  play(app, { inCall: () => calling, outboxAll: async () => [], _uploads: new Map(), authSheet: signsIn })
  accountsSheet()
  $('[data-do="add"]')!.click()
  await vi.waitFor(() => expect($('.toast')?.textContent).toContain('تماس در جریان است'))
  expect(signsIn).not.toHaveBeenCalled()
  calling = false
  $('[data-do="add"]')!.click()
  await vi.waitFor(() => expect(signsIn).toHaveBeenCalled())
})
