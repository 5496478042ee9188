// @vitest-environment node
import { expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { ask, newcomer, trialServer } from '../ground/trial'
import '.'
import { newChat } from './chats'
import { post } from './message-send'

trialServer()

test('a report keeps who wrote what after the message is gone; one verdict closes every report of it', async () => {
  // Accounts are made one at a time, in a fixed order.
  const [boss, rude, one, two] = [
    await newcomer('boss'),
    await newcomer('rude'),
    await newcomer('one'),
    await newcomer('two'),
  ]
  accountOf(boss.user.id)!.role = 'admin'
  const chat = newChat(
    'channel',
    { [rude.user.id]: 'owner', [one.user.id]: 'member', [two.user.id]: 'member' },
    { title: 'خبر' },
  )
  // Called directly, without a request. The words are plain, which is why they can turn up in the
  // report's detail.
  const { id } = post({ chat_id: chat.id, sender_id: rude.user.id, type: 'text', text: 'حرفِ زشت' })
  // one reports twice on purpose: the second time only renews the open report, so two entries are
  // expected and not three.
  for (const as of [one, one, two])
    await ask('POST /reports', { as, body: { target_type: 'message', target_id: id, reason: 'توهین' } })
  const list = async (): Promise<{ id: number }[]> =>
    (await ask<{ reports: { id: number }[] }>('GET /admin/reports', { as: boss })).body.reports
  expect(await list()).toMatchObject([
    { reporter: 'two' },
    { reporter: 'one', status: 'open', target_user: 'rude', detail: 'حرفِ زشت · در «خبر»', reason: 'توهین' },
  ])

  // The newest report, that of two. The verdict is given on this one alone, yet both must end up
  // resolved.
  const [report] = await list()
  const resolve = (action: string): Promise<number> =>
    ask(`POST /admin/reports/${report!.id}/resolve`, { as: boss, body: { action } }).then(({ status }) => status)
  // The same verdict again is answered as a success; a different one on a closed report is a
  // conflict.
  expect([await resolve('delete_message'), await resolve('delete_message'), await resolve('dismiss')]).toEqual([
    204, 204, 409,
  ])
  expect(await list()).toMatchObject([{ status: 'resolved', target_user: 'rude' }, { status: 'resolved' }])
  // The message is gone by now, so it can't be reported anew, while the old reports still name its
  // writer.
  expect(
    (await ask('POST /reports', { as: one, body: { target_type: 'message', target_id: id, reason: '' } })).status,
  ).toBe(404)
})
