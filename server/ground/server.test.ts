// @vitest-environment node
import { get } from 'node:http'
import { mkdir, mkdtemp, readFile, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliCompressSync } from 'node:zlib'
import { afterEach, expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { here } from './here'
import { start } from './server'
import { ask, connect, newcomer, origin, restart, trialServer, type Newcomer } from './trial'

trialServer()
afterEach(async () => {
  await ask('DELETE /_control/mishaps')
})

/** `fetch` sets the host by itself. */
function page(host: string, path = '/'): Promise<{ status?: number; policy?: string; text: string }> {
  return new Promise((resolve, reject) => {
    get(`${origin()}${path}`, { headers: { Host: host } }, async answer => {
      const text = (await answer.toArray()).join('')
      resolve({ status: answer.statusCode, policy: answer.headers['content-security-policy'] as string, text })
    }).on('error', reject)
  })
}

test("a browser gets the built page, the shell's host the same page with the shell before it and no API", async () => {
  here.out = await mkdtemp(join(tmpdir(), 'vesk-page-'))
  expect((await page('localhost')).status).toBe(503)
  await writeFile(join(here.out, 'index.html'), '<html><head></head></html>')
  expect(await page('localhost')).toMatchObject({
    policy: "frame-ancestors 'none'",
    text: await readFile(join(here.out, 'index.html'), 'utf8'),
  })
  const shell = await page(`shell.localhost:${here.port}`)
  expect(shell.policy).toBe("frame-ancestors 'self'")
  expect(shell.text).toMatch(/<head>\s*<script src="\/shell\.js"><\/script>/)
  expect((await page(`shell.localhost:${here.port}`, '/api/config')).status).toBe(404)
  expect(
    (await ask('GET /config', { headers: { Origin: `http://shell.localhost:${here.port}` } })).headers.get(
      'Access-Control-Allow-Origin',
    ),
  ).toContain('shell')
  expect(
    (await ask('GET /config', { headers: { Origin: 'https://elsewhere.example' } })).headers.has(
      'Access-Control-Allow-Origin',
    ),
  ).toBe(false)
})

test('text travels compressed, from copies where the build has laid them; parts and media stay as they are', async () => {
  const folder = await mkdtemp(join(here.data, 'built-'))
  await mkdir(join(folder, 'assets'))
  const script = 'tell(1);'.repeat(1000)
  await writeFile(join(folder, 'assets/app-1.js'), script)
  await writeFile(join(folder, 'assets/app-1.js.br'), brotliCompressSync(script))
  await writeFile(join(folder, 'sound.mp3'), script)
  await restart({ out: folder })
  const headers = async (
    path: string,
    more = { 'Accept-Encoding': 'gzip, br' } as object,
  ): Promise<(string | null)[]> => {
    const answer = await fetch(`${origin()}${path}`, { headers: more as Record<string, string> })
    expect((await answer.text()).startsWith('tell(1);')).toBe(true)
    return ['Content-Encoding', 'Content-Length', 'Cache-Control'].map(name => answer.headers.get(name))
  }
  const forever = 'public, max-age=31536000, immutable'
  expect(await headers('/assets/app-1.js')).toEqual(['br', String(brotliCompressSync(script).length), forever])
  expect(await headers('/assets/app-1.js', { 'Accept-Encoding': 'gzip' })).toEqual([
    'gzip',
    expect.any(String),
    forever,
  ])
  expect(await headers('/assets/app-1.js', { Range: 'bytes=0-99' })).toEqual([null, '100', forever])
  expect(await headers('/sound.mp3')).toEqual([null, '8000', 'no-cache'])
  const mark = (await fetch(`${origin()}/sound.mp3`)).headers.get('ETag')!
  const again = await fetch(`${origin()}/sound.mp3`, { headers: { 'If-None-Match': mark } })
  expect([again.status, await again.text()]).toEqual([304, ''])
  await ask('POST /_control/settings', { body: { changelog: 'تازه\n'.repeat(200) } })
  const encoding = async (what: string): Promise<string | null> =>
    (await ask(what, { headers: { 'Accept-Encoding': 'br' } })).headers.get('Content-Encoding')
  expect([await encoding('GET /config'), await encoding('GET /auth/params?u=short')]).toEqual(['br', null])
})

test('what is broken or far too long is refused, and nobody else waits for it', async () => {
  const person = await newcomer('clumsy')
  const long = { username: '['.repeat(60_000) }
  const form = (body: string, type = 'multipart/form-data; boundary=x'): Promise<{ status: number }> =>
    ask('POST /upload', { as: person, body: new TextEncoder().encode(body), headers: { 'Content-Type': type } })
  expect([await form('--x\r\nbroken'), await form('--x--', 'multipart/form-data'), await form('')]).toMatchObject([
    { status: 400 },
    { status: 400 },
    { status: 400 },
  ])
  expect([
    await ask('POST /login', { body: long }),
    await ask('POST /login', { as: person, body: long }),
  ]).toMatchObject([{ status: 401 }, { status: 400 }])
  expect(
    (
      await ask('POST /login', {
        as: person,
        body: new Uint8Array(3e6).fill(91),
        headers: { 'Content-Type': 'multipart/form-data' },
      })
    ).status,
  ).toBe(400)
})

test('settings reach the configuration; a closed app lets only admins in', async () => {
  const boss = await newcomer('chief')
  accountOf(boss.user.id)!.role = 'admin'
  const user = await newcomer('user')
  await ask('POST /_control/settings', {
    body: { maintenance: true, maintenance_msg: 'کمی صبر', hidden_sections: ['store'], gate_install_ios: true },
  })
  expect(await ask('GET /config', { as: user })).toMatchObject({
    status: 503,
    body: { maintenance: true, error: 'کمی صبر' },
  })
  expect((await ask('GET /config', { as: boss })).body).toMatchObject({
    me: { username: 'chief' },
    hidden_sections: ['store'],
    gates: { install_ios: true, install_android: false },
  })
  expect((await ask('POST /login', { body: { username: 'chief', password: 'correct horse 12' } })).status).toBe(200)
  await ask('POST /_control/settings', { body: { maintenance: false } })
  expect((await ask('POST /_control/settings', { body: { no_such: 1 } })).status).toBe(400)
})

test('a newer build is announced; one that no longer works is sent for an update, except to admins', async () => {
  const user = await newcomer('late')
  const boss = await newcomer('early')
  accountOf(boss.user.id)!.role = 'admin'
  await ask('POST /_control/settings', { body: { client_build: '2.10', apk_build: '2.9.1', min_app_build: '2.9.1' } })
  const from = async (build: string, as: Newcomer): Promise<unknown> => {
    const { status, body } = await ask('GET /sessions', { as, headers: { 'X-App-Version': build } })
    return [status, body.update_required]
  }
  expect((await ask('GET /config', { headers: { 'X-App-Version': '2.0.2' } })).body).toMatchObject({
    client_build: '2.10',
    apk_build: '2.9.1',
  })
  expect(await from('2.9', user)).toEqual([426, true])
  expect(await from('2.10.0', user)).toEqual([200, undefined])
  expect(await from('2.9', boss)).toEqual([200, undefined])
  await ask('POST /_control/settings', { body: { min_app_build: '' } })
  expect(await from('2.9', user)).toEqual([200, undefined])
})

test('bad luck comes on demand: refused, late, lost after the work was done, and dark', async () => {
  const mishap = (body: object): ReturnType<typeof ask> =>
    ask('POST /_control/mishaps', { body: { path: '/api/register', times: 1, ...body } })
  await mishap({ kind: 'refuse', status: 409, error: 'نه' })
  const refused = await ask('POST /register', { headers: { Origin: `http://shell.localhost:${here.port}` }, body: {} })
  expect(refused).toMatchObject({ status: 409, body: { error: 'نه' } })
  expect(refused.headers.get('Access-Control-Allow-Origin')).toContain('shell')
  await mishap({ kind: 'mute' })
  await expect(newcomer('unheard')).rejects.toThrow('fetch failed')
  expect((await ask('GET /auth/params?u=unheard')).body.ver).toBe(1)
  await mishap({ kind: 'lose' })
  await expect(newcomer('unseen')).rejects.toThrow('fetch failed')
  const seen = await newcomer('unseen')
  await mishap({ kind: 'delay', path: '/api/config', ms: 300 })
  const began = performance.now()
  await ask('GET /config')
  expect(performance.now() - began).toBeGreaterThan(290)

  const link = await connect(seen)
  const cut = new Promise(resolve => link.once('disconnect', resolve))
  await ask('POST /_control/dark', { body: { how: 'silent' } })
  await cut
  await expect(fetch(`${origin()}/api/config`, { signal: AbortSignal.timeout(200) })).rejects.toThrow('timeout')
  await expect(connect(seen)).rejects.toThrow()
  await ask('DELETE /_control/mishaps')
  const again = await connect(seen)
  const lost = new Promise(resolve => again.once('disconnect', resolve))
  await ask('POST /_control/cut', { body: {} })
  // Not a goodbye from the server: the client tries again by itself.
  expect(await lost).toBe('transport close')
})

test('what cannot be a request is refused without a stack of errors', async () => {
  expect(await ask('GET /nowhere')).toMatchObject({ status: 404, body: { error: expect.any(String) } })
  for (const body of ['[]', '{', 'null', '"x"']) {
    expect((await fetch(`${origin()}/api/login`, { method: 'POST', body })).status).toBe(400)
  }
  expect((await ask('POST /login', { body: { username: 'x'.repeat(3 * 2 ** 20) } })).status).toBe(413)
})

test('a second start on the same port leaves the first one’s records alone', async () => {
  const file = join(here.data, 'records.jsonl')
  const before = (await stat(file)).ino
  await expect(start({ port: here.port })).rejects.toThrow('EADDRINUSE')
  expect((await stat(file)).ino).toBe(before)
})
