// @vitest-environment node
import { expect, test } from 'vitest'
import type { UploadedFile } from './files'
import { ask, newcomer, origin, trialServer } from './trial'

trialServer()

function form(name: string, content: BlobPart): FormData {
  const data = new FormData()
  data.append('file', new File([content], name))
  return data
}

test('a file comes back whole or in ranges, but only to people who are signed in', async () => {
  const person = await newcomer('painter')
  const bytes = Uint8Array.from({ length: 1000 }, (_, index) => index % 251)
  expect((await ask('POST /upload', { body: form('x.mp4', bytes) })).status).toBe(401)
  // plainName drops all up to the last slash and keeps the capitals, while the address takes its
  // ending in small letters, so .MP4 is still served as video/mp4.
  const { file_path, ...rest } = (
    await ask<UploadedFile>('POST /upload', { as: person, body: form('a/../سفر.MP4', bytes) })
  ).body
  expect(rest).toEqual({ file_name: 'سفر.MP4', file_size: 1000 })
  const get = (range?: string, query = `?token=${person.token}`): Promise<Response> =>
    fetch(`${origin()}${file_path}${query}`, { headers: range ? { Range: range } : {} })
  expect((await get(undefined, '')).status).toBe(401)
  const whole = await get()
  expect([whole.headers.get('Content-Type'), whole.headers.get('Content-Length')]).toEqual(['video/mp4', '1000'])
  expect(new Uint8Array(await whole.arrayBuffer())).toEqual(bytes)
  // The end is pulled back to the last byte, 999, so ten bytes come. A start at 1000 already lies
  // behind it and gives 416.
  const part = await get('bytes=990-5000')
  expect([part.status, part.headers.get('Content-Range')]).toEqual([206, 'bytes 990-999/1000'])
  expect(new Uint8Array(await part.arrayBuffer())).toEqual(bytes.slice(990))
  expect((await get('bytes=1000-')).status).toBe(416)
  // The token is good, so the 404 comes from the lookup: no record is kept under '../state.json',
  // and the disk isn't touched.
  expect((await fetch(`${origin()}/uploads/..%2fstate.json?token=${person.token}`)).status).toBe(404)
})

test('a long name is cut between letters, and keeps what joins them', async () => {
  const person = await newcomer('namer')
  const { file_path, file_name } = (
    await ask<UploadedFile>('POST /upload', {
      as: person,
      body: form(`${'آ'.repeat(9)}😂${'ا'.repeat(192)}نامه‌ها`, 'x'),
    })
  ).body
  // 9 + 2 + 192 + 7 = 210 UTF-16 units, of which the last 200 stay. The cut splits the emoji, and
  // its left-over half is removed, leaving 199.
  expect(file_name).toBe(`${'ا'.repeat(192)}نامه‌ها`)
  expect((await fetch(`${origin()}${file_path}?token=${person.token}`)).status).toBe(200)
})

test.each(['page.html', 'drawing.svg', 'script.js', 'nothing'])(
  '%s is saved, never shown as a page of ours',
  async name => {
    const person = await newcomer(`evil_${name.replace('.', '_')}`)
    const { file_path } = (
      await ask<UploadedFile>('POST /upload', { as: person, body: form(name, '<script>alert(1)</script>') })
    ).body
    const { headers } = await fetch(`${origin()}${file_path}?token=${person.token}`)
    expect(headers.get('Content-Type')).toBe('application/octet-stream')
    expect(headers.get('Content-Disposition')).toContain('attachment')
    // Without this a browser might guess HTML from the bytes, whatever type is declared.
    expect(headers.get('X-Content-Type-Options')).toBe('nosniff')
  },
)

test('a large file goes on where it was cut, and is not sent again when only the last answer was lost', async () => {
  const person = await newcomer('filmer')
  // Has to match PART on the server, which refuses longer chunks and counts a finished file's
  // parts by it.
  const part = 2 * 2 ** 20
  const bytes = new Uint8Array(2 * part + 5).map((_, index) => index >> 12)
  const send = (index: number): ReturnType<typeof ask> =>
    ask(`POST /upload/chunk?id=abcdefgh12345678&index=${index}`, {
      as: person,
      body: bytes.slice(index * part, (index + 1) * part),
      headers: { 'Content-Type': 'application/octet-stream' },
    })
  const held = async (as = person): Promise<unknown> =>
    (await ask('GET /upload/status?id=abcdefgh12345678', { as })).body
  const finalize = (): ReturnType<typeof ask<UploadedFile>> =>
    ask<UploadedFile>('POST /upload/finalize', {
      as: person,
      body: { id: 'abcdefgh12345678', total: 3, name: 'clip.webm' },
    })
  // One of them comes a second time while the first is still being written.
  expect((await Promise.all([2, 0, 0, 0].map(send))).map(({ status }) => status)).toEqual([200, 200, 200, 200])
  // Each copy of part 0 is written under a random name and then renamed to '0', so three arrivals
  // leave one part.
  expect(await held()).toEqual({ received: [0, 2] })
  // The server puts the owner's id before the upload id, so the same id from somebody else is
  // another upload.
  expect(await held(await newcomer('other'))).toEqual({ received: [] })
  // Two parts of three are refused before anything is joined or removed, so sending part 1 is
  // enough to go on.
  expect((await finalize()).status).toBe(409)
  await send(1)
  // Asked for again while the first one is still being put together.
  const [{ body }, again] = await Promise.all([finalize(), finalize()])
  expect(again.body).toEqual(body)
  expect(body).toMatchObject({ file_name: 'clip.webm', file_size: bytes.length })
  // Now worked out from the record and no longer from the parts folder: 4194309 bytes / 2097152,
  // rounded up, is 3.
  expect(await held()).toEqual({ received: [0, 1, 2] })
  expect((await finalize()).body).toEqual(body)
  const got = await fetch(`${origin()}${body.file_path}?token=${person.token}`)
  expect(Buffer.from(await got.arrayBuffer()).equals(bytes)).toBe(true)
  // Part 5 would start at 5 * 2 MiB = 10485760 bytes, exactly the new limit, so even one byte
  // there is too much. The index alone decides that, before the nine bytes are read.
  await ask('POST /_control/settings', { body: { upload_max_mb: 10 } })
  expect(
    (await ask('POST /upload/chunk?id=abcdefgh87654321&index=5', { as: person, body: bytes.slice(0, 9) })).body.error,
  ).toContain('۱۰ مگابایت')
})

test('a picture of a few bytes that claims more than a phone can hold is refused', async () => {
  const as = await newcomer('giant')
  const gif = (width: number): Uint8Array<ArrayBuffer> => {
    // Low byte first, as GIF stores numbers: 1600 becomes 64, 6 and 16000 becomes 128, 62.
    const side = [width & 255, width >> 8]
    return Uint8Array.of(
      ...Buffer.from('GIF89a'),
      1,
      0,
      1,
      0,
      0,
      0,
      0,
      0x2c,
      0,
      0,
      0,
      0,
      ...side,
      ...side,
      0,
      2,
      0,
      0x3b,
    )
  }
  // Both pictures have equally few bytes, so the 413 can only come from the claimed sides. The
  // name says jpg, but refuseHuge gets the bytes alone.
  for (const [width, status] of [
    [1600, 200],
    [16_000, 413],
  ] as const)
    expect((await ask('POST /upload', { as, body: form('x.jpg', gif(width)) })).status).toBe(status)
})
