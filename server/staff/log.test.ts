// @vitest-environment node
import { expect, test } from 'vitest'
import { codeAt } from '../accounts/two-factor'
import '../chats'
import { now } from '../ground/clock'
import { ask, newcomer, trialServer } from '../ground/trial'
import '../shop'
import '../stories'
import '.'
import { staff } from './staff.fixture'

trialServer()

test('what staff do stands in their log, once, with what it was about', async () => {
  const [boss, sara] = [await staff('boss'), await newcomer('sara')]
  const post = async <T = object>(path: string, body: object = {}, as = boss): Promise<T> => {
    const answer = await ask<T>(`POST ${path}`, { as, body })
    expect([path, answer.status < 300]).toEqual([path, true])
    return answer.body
  }
  const { id } = await post<{ id: number }>('/tickets', { subject: 'وصل نمی‌شود', body: 'از دیشب' }, sara)
  for (const what of ['reply', 'close', 'close']) await post(`/tickets/${id}/${what}`, { body: 'لینک را عوض کن' })
  await ask('PATCH /admin/sticker-packs/1', { as: boss, body: { title: 'گربه‌ها', is_default: true, hidden: false } })
  for (const what of ['plans/reorder', 'sticker-packs/reorder', 'svc-cards/order'])
    await post(`/admin/${what}`, { ids: [] })
  await post('/admin/tunnel/autopick', { on: true })
  await post('/admin/backups/supabase')
  for (let time = 0; time < 2; time++) await post('/admin/notify-outdated', { key: 'the same deed' })
  const { secret } = await post<{ secret: string }>('/admin/2fa/setup')
  const code = codeAt(secret, Math.floor(now() / 30_000))
  for (let time = 0; time < 2; time++) await post('/admin/2fa/enable', { code })

  const { audit } = (
    await ask<{ audit: { action: string; target: string; actor: string }[] }>('GET /admin/audit', { as: boss })
  ).body
  const done = audit.filter(({ actor, action }) => actor === 'boss' && action !== 'auth.register')
  expect(done.reverse().map(({ action, target }) => `${action} ${target}`.trim())).toEqual([
    'admin.ticket_reply @sara · وصل نمی‌شود',
    'admin.ticket_close @sara · وصل نمی‌شود',
    'admin.sticker_pack_edit گربه‌ها',
    'admin.plan_order',
    'admin.sticker_pack_order',
    'shop.card_order',
    'tunnel.auto 1',
    'admin.backup supabase',
    'admin.broadcast outdated:0',
    'auth.two_step_on',
  ])
})
