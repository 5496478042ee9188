import { expect, test, vi } from 'vitest'
import { accountsSheet } from './accounts'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { ACCOUNTS, ROSTER } from '../../core/net/roster'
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

test('the login of another account ends only when that was meant', async () => {
  S.me = { id: 1, username: 'sara', display_name: 'سارا', avatar: '' } as User
  localStorage.setItem(
    ROSTER,
    JSON.stringify([{ uid: 2, username: 'mom', name: 'مامان', avatar: '', token: 'login-2' }]),
  )
  const asked: string[] = []
  vi.stubGlobal('fetch', async (path: string) => {
    asked.push(path)
    return Response.json({})
  })
  accountsSheet()
  for (const [answer, left, requests] of [
    ['[data-no]', 1, []],
    ['[data-yes]', 0, ['/api/logout']],
  ] as const) {
    $('[data-uid="2"] [data-do="forget"]')!.click()
    expect(ACCOUNTS.list()).toHaveLength(1)
    $(`.ui-confirm ${answer}`)!.click()
    await vi.waitFor(() => expect([ACCOUNTS.list().length, asked]).toEqual([left, requests]))
  }
  await vi.waitFor(() => expect($('[data-uid]')).toBeNull())
})
