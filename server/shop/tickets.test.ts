// @vitest-environment node
import { expect, test } from 'vitest'
import '.'
import { accountOf } from '../accounts/accounts'
import { pass } from './shop.fixture'
import { ask, newcomer, trialServer } from '../ground/trial'

// Checks support tickets through requests made as the owner, a stranger and a member of staff. The
// first test takes one ticket from opening to closing, and its later steps count on the messages
// that earlier ones have left. The second covers replies that consist of pictures alone.
trialServer()
interface Thread {
  ticket: { status: string }
  messages: { from_admin: boolean; body: string }[]
}

test('a ticket belongs to its owner and the staff; a repeat is the same one, and a closed one takes no more', async () => {
  const [sara, reza, boss] = [await newcomer('sara'), await newcomer('reza'), await newcomer('boss')]
  // The role is set on the account itself, since newcomers start without it.
  accountOf(boss.user.id)!.role = 'admin'
  const body = { subject: 'اتصال', body: 'وصل نمی‌شوم', service_id: '', images: [] }
  const send = (): ReturnType<typeof ask<{ id: number }>> => ask<{ id: number }>('POST /tickets', { as: sara, body })
  // Both are sent at once, so the server has to recognise the repeat even when the first answer
  // isn't back yet.
  const [one, again] = await Promise.all([send(), send()])
  const { id } = one.body
  expect(again.body.id).toBe(id)
  // A stranger gets 404 and not 403, so the answer doesn't reveal that the ticket exists.
  for (const request of [`GET /tickets/${id}`, `POST /tickets/${id}/reply`, `POST /tickets/${id}/close`]) {
    expect(
      (await ask(request, { as: reza, ...(!request.startsWith('GET') && { body: { body: 'من هم' } }) })).status,
    ).toBe(404)
  }
  expect((await ask('GET /admin/tickets', { as: sara })).status).toBe(403)
  expect((await ask('POST /tickets', { as: reza, body: { ...body, images: ['/uploads/foreign.png'] } })).status).toBe(
    400,
  )
  // Six characters repeated 1000 times make 6000, over the limit of 4000.
  expect((await ask('POST /tickets', { as: reza, body: { ...body, body: 'گزارش '.repeat(1000) } })).body).toMatchObject(
    { error: 'پیام خیلی طولانی است' },
  )

  await ask(`POST /tickets/${id}/reply`, { as: boss, body: { body: 'درست شد' } })
  expect((await ask<{ tickets: object[] }>('GET /tickets', { as: sara })).body.tickets).toMatchObject([
    { id, status: 'open', last_admin: true, last_body: 'درست شد' },
  ])
  // The second tap repeats the last message by the same author and is dropped, so three messages
  // remain.
  for (let tap = 0; tap < 2; tap++) await ask(`POST /tickets/${id}/reply`, { as: sara, body: { body: 'ممنون' } })
  expect((await ask<Thread>(`GET /tickets/${id}`, { as: sara })).body.messages.map(({ body }) => body)).toEqual([
    'وصل نمی‌شوم',
    'درست شد',
    'ممنون',
  ])
  // Staff have seen 2 of 3 messages, and the third is the owner's, so closing is refused.
  expect(
    (await ask(`POST /tickets/${id}/close`, { as: boss, body: { seen: 2 } })).status,
    'words that nobody has read',
  ).toBe(409)
  await ask(`POST /tickets/${id}/close`, { as: sara })
  expect((await ask(`POST /tickets/${id}/reply`, { as: sara, body: { body: 'باز هم' } })).status).toBe(409)
  await pass(600)
  // The old ticket has three messages by now, and only one with its first message alone can count
  // as a repeat.
  expect((await send()).body.id).not.toBe(id)
})

test('two photos without words are two replies; the same one sent again is one', async () => {
  const sara = await newcomer('photos')
  const photo = async (): Promise<string> => {
    const body = new FormData()
    // Random bytes make each upload a different picture.
    body.append('file', new File([crypto.getRandomValues(new Uint8Array(50))], 'a.png', { type: 'image/png' }))
    return (await ask<{ file_path: string }>('POST /upload', { as: sara, body })).body.file_path
  }
  const { id } = (
    await ask<{ id: number }>('POST /tickets', { as: sara, body: { subject: 'اتصال', body: 'وصل نمی‌شوم', images: [] } })
  ).body
  const [one, two] = [await photo(), await photo()]
  // The words are equal in all three replies, so only the picture's path can tell them apart. The
  // last one equals the reply before it and is dropped.
  for (const image of [one, two, two])
    await ask(`POST /tickets/${id}/reply`, { as: sara, body: { body: '', images: [image] } })
  const { messages } = (await ask<{ messages: { images: string[] }[] }>(`GET /tickets/${id}`, { as: sara })).body
  expect(messages.map(({ images }) => images)).toEqual([[], [one], [two]])
})
