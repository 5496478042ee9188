// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { Someone } from '../chats/chat.fixture'
import '../chats'
import { ask, trialServer } from '../ground/trial'
import { readCards } from './vcards'

trialServer()

let sara: Someone, reza: Someone
beforeAll(async () => {
  ;[sara, reza] = await Promise.all([Someone.called('sara'), Someone.called('reza')])
  await reza.ask('PATCH /me', { display_name: 'رضا', bio: 'کوه', phone: '0912 555 1234' })
})

test('contacts are found under every way of writing a number, and no number is kept', async () => {
  const found = { user: { username: 'reza', display_name: 'رضا' } }
  for (const phone of [
    '09125551234',
    '9125551234',
    '+98 (0)912 555 1234',
    '+98 912 555-1234',
    '00989125551234',
    '98 0912 555 1234',
    '۰۹۱۲۵۵۵۱۲۳۴',
    '\u202A+98 912 555 1234\u202C',
  ]) {
    expect(await reza.ask('PATCH /me', { display_name: 'رضا', bio: 'کوه', phone })).toMatchObject({
      user: { phone: '+989125551234' },
    })
    expect(await sara.ask('POST /contacts', { name: 'رضا کوه', phone })).toMatchObject({ contact: found })
  }
  expect((await sara.ask('POST /contacts', { name: 'نیمه', phone: '0912' })).status).toBe(400)
  const cards =
    'BEGIN:VCARD\r\nVERSION:3.0\r\nFN:Dr. A\\, B\r\nitem1.TEL;type=CELL:(0912)\r\n  777 0000\r\nTEL:0912 777 1111\r\nEND:VCARD\r\nBEGIN:VCARD\r\nFN:No number\r\nEND:VCARD'
  const { key } = await sara.ask<{ key: string }>('GET /contacts/sync-key')
  expect((await ask(`POST /contacts/vcf/${key}`, { body: new TextEncoder().encode(cards) })).body).toEqual({
    synced: 2,
    matched: 1,
  })
  for (const guess of ['guess', 'constructor'])
    expect((await ask(`POST /contacts/vcf/${guess}`, { body: new TextEncoder().encode(cards) })).status).toBe(404)
  expect(await sara.ask('GET /contacts')).toMatchObject({
    contacts: [{ name: 'رضا کوه', ...found }, { name: 'Dr. A, B' }, { name: 'Dr. A, B' }],
  })
  const kept = (await ask<{ contacts: object }>('GET /_control/records')).body.contacts
  expect(JSON.stringify(kept)).not.toMatch(/9127770000|5551234/)
})

test('people see of each other what each of them allows; a block hides the rest and stops messages', async () => {
  const seen = (): Promise<unknown> => sara.ask(`GET /users/${reza.user.id}`)
  // A number is for the people in one's own address book.
  expect(await seen()).toMatchObject({ user: { bio: 'کوه', last_seen_hidden: false } })
  expect(await seen()).not.toHaveProperty('user.phone')
  await reza.ask('POST /contacts', { name: 'سارا', phone: sara.user.phone })
  expect(await seen()).toMatchObject({ user: { phone: '+989125551234' } })
  const everybody = {
    phone_visibility: 'nobody',
    profile_photo_visibility: 'everybody',
    bio_visibility: 'everybody',
    forward_visibility: 'everybody',
  }
  const byNumber = await Someone.called('by_number')
  await byNumber.ask('POST /contacts', { name: 'رضا', phone: '0912 555 1234' })
  const chat = await sara.chatWith(reza)
  const gone = sara.hears('presence')
  const goneThere = byNumber.hears('presence')
  await reza.ask('PATCH /me/privacy', { ...everybody, last_seen_visibility: 'nobody' })
  for (const told of [gone, goneThere])
    expect(await told).toEqual({ user_id: reza.user.id, online: false, last_seen: 0 })
  expect(await byNumber.ask('GET /contacts'), 'a number shown to nobody leads to nobody').toMatchObject({
    contacts: [{ name: 'رضا' }],
  })
  expect(JSON.stringify(await byNumber.ask('GET /contacts'))).not.toContain('user')
  expect(await seen()).toMatchObject({ user: { last_seen: 0, last_seen_hidden: true } })
  expect(await sara.ask('GET /online')).toMatchObject({ online: [sara.user.id] })
  expect(await sara.row(chat)).toMatchObject({ peer_last_seen: 0, peer_last_seen_hidden: true })

  await reza.ask('POST /blocks', { user_id: sara.user.id })
  expect(await seen()).toMatchObject({ user: { bio: '' } })
  expect((await sara.send(chat, { type: 'sticker', file_path: '/stickers/smile.svg' })).error).toContain('نمی‌پذیرد')
  expect((await reza.send(chat, { type: 'sticker', file_path: '/stickers/smile.svg' })).error).toContain('رفع مسدودی')
  await reza.ask(`DELETE /blocks/${sara.user.id}`)
  const { message } = await sara.send(chat, { type: 'sticker', file_path: '/stickers/smile.svg' })
  expect(message).toBeDefined()
  await reza.ask('POST /blocks', { user_id: sara.user.id })
  for (const [event, payload] of [
    ['reaction:set', { emoji: '❤️' }],
    ['message:pin', { pinned: true, scope: 'both' }],
  ] as const) {
    expect((await sara.emit(event, { id: message!.id, ...payload })).error).toContain('نمی‌پذیرد')
  }
})

test('a new name or photo reaches one’s own other devices whole, and of others only the rows of their chats', async () => {
  const named = reza.hears('me:updated')
  let leaked = false
  void sara.hears('me:updated').then(() => {
    leaked = true
  })
  const row = sara.hears('chat:updated')
  await reza.ask('PATCH /me', { display_name: 'رضا ک', bio: 'کوه' })
  expect(await row).toEqual({ chat_id: await sara.chatWith(reza), title: 'رضا ک', avatar: '' })
  expect(await named).toMatchObject({ display_name: 'رضا ک', bio: 'کوه' })
  const pictured = reza.hears<{ avatar: string }>('me:updated')
  const photo = new FormData()
  photo.append('file', new File(['a face'], 'me.png', { type: 'image/png' }))
  const { avatar } = await reza.ask<{ avatar: string }>('POST /me/photos', photo)
  expect([(await pictured).avatar, leaked]).toEqual([avatar, false])
  await reza.ask('PATCH /me', { display_name: 'رضا', bio: 'کوه' })
})

test('photos are shown to whom their owner allows', async () => {
  const mina = await Someone.called('mina')
  const photo = new FormData()
  photo.append('file', new File([new Uint8Array([0x89, 0x50, 0x4e, 0x47])], 'me.png', { type: 'image/png' }))
  const { avatar } = await mina.ask('POST /me/photos', photo)
  const seen = async (): Promise<unknown[]> => [
    (await sara.ask<{ photos: object[] }>(`GET /users/${mina.user.id}/photos`)).photos,
    (await sara.ask<{ user: { avatar: string } }>(`GET /users/${mina.user.id}`)).user.avatar,
  ]
  expect(await seen()).toMatchObject([[{ file_path: avatar }], avatar])
  await mina.ask('POST /blocks', { user_id: sara.user.id })
  expect(await seen()).toEqual([[], ''])
  expect(await mina.ask(`GET /users/${mina.user.id}/photos`)).toMatchObject({ photos: [{ file_path: avatar }] })
})

test('a name belongs to one person or one public chat', async () => {
  const { id } = await sara.makes('channel', 'کانال')
  const name = (username: string): Promise<{ status: number }> => sara.ask(`PATCH /chats/${id}/username`, { username })
  expect((await name('REZA')).status).toBe(409)
  expect(await name('@kooh')).toEqual({ status: 200, username: 'kooh' })
  expect((await reza.ask('PATCH /me', { display_name: 'رضا', bio: '', username: 'Kooh' })).status).toBe(409)
  expect(
    (
      await ask('POST /register', {
        body: { username: 'Kooh', password: 'correct horse', display_name: 'x', phone: '+989120000000' },
      })
    ).status,
  ).toBe(409)
  expect(await reza.ask('GET /chats/username/KOOH')).toMatchObject({ chat: { id, joined: false } })
  expect(await name('')).toEqual({ status: 200, username: '' })
  expect((await reza.ask('GET /chats/username/kooh')).status).toBe(404)
})

test('an address book is read in whatever pieces it comes, and not beyond what a book holds', async () => {
  const photo = `PHOTO;ENCODING=b:${`${'A'.repeat(70)}\r\n `.repeat(50)}`
  const file = new TextEncoder().encode(
    `BEGIN:VCARD\r\nTEL:0912 111 0001\r\nFN:سارا\r\n  احمدی\r\n${photo}\r\nitem1.TEL;type=pref:0912 1\r\n 11 0002\r\nEND:VCARD\r\n${'TEL:1\n'.repeat(20_000)}`,
  )
  for (const size of [1, 7, file.length]) {
    const pieces = size === 1 ? file.slice(0, 5000) : file
    const cards = await readCards(
      new ReadableStream({
        start: flow => {
          for (let at = 0; at < pieces.length; at += size) flow.enqueue(pieces.slice(at, at + size))
          flow.close()
        },
      }),
    )
    expect(cards.slice(0, 2)).toEqual(['0912 111 0001', '0912 111 0002'].map(phone => ({ name: 'سارا احمدی', phone })))
    expect(cards.length).toBeLessThanOrEqual(10_000)
  }
})
