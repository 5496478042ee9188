// @vitest-environment node
import { get } from 'node:http'
import { mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { here } from './here'
import { ask, connect, newcomer, origin, trialServer } from './trial'

trialServer()
afterEach(async () => { await ask('DELETE /_control/mishaps') })

/** `fetch` sets the host by itself. */
function page(host: string, path = '/'): Promise<{ status?: number; policy?: string; text: string }> {
  return new Promise((resolve, reject) => {
    get(`${origin()}${path}`, { headers: { Host: host } }, async answer => {
      const text = (await answer.toArray()).join('')
      resolve({ status: answer.statusCode, policy: answer.headers['content-security-policy'] as string, text })
    }).on('error', reject)
  })
}

test('a browser gets the built page, the shell\'s host the same page with the shell before it and no API', async () => {
  here.out = await mkdtemp(join(tmpdir(), 'vesk-page-'))
  expect((await page('localhost')).status).toBe(503)
  await writeFile(join(here.out, 'index.html'), `<html><head><meta content="img-src 'self' blob:; media-src 'self'"></head></html>`)
  expect(await page('localhost')).toMatchObject({ policy: "frame-ancestors 'none'", text: await readFile(join(here.out, 'index.html'), 'utf8') })
  const shell = await page(`shell.localhost:${here.port}`)
  expect(shell.policy).toBe("frame-ancestors 'self'")
  expect(shell.text).toMatch(/<head>\s*<script src="\/shell\.js"><\/script>/)
  expect(shell.text).toContain("img-src 'self' http://localhost:* blob:; media-src 'self' http://localhost:*")
  expect((await page(`shell.localhost:${here.port}`, '/api/config')).status).toBe(404)
  expect((await ask('GET /config', { headers: { Origin: `http://shell.localhost:${here.port}` } })).headers.get('Access-Control-Allow-Origin')).toContain('shell')
  expect((await ask('GET /config', { headers: { Origin: 'https://elsewhere.example' } })).headers.has('Access-Control-Allow-Origin')).toBe(false)
})

test('settings reach the configuration; a closed app lets only admins in', async () => {
  const boss = await newcomer('chief')
  accountOf(boss.user.id)!.role = 'admin'
  const user = await newcomer('user')
  await ask('POST /_control/settings', { body: { maintenance: true, maintenance_msg: 'کمی صبر', hidden_sections: ['store'], gate_install_ios: true } })
  expect(await ask('GET /config', { as: user })).toMatchObject({ status: 503, body: { maintenance: true, error: 'کمی صبر' } })
  expect((await ask('GET /config', { as: boss })).body).toMatchObject({ me: { username: 'chief' }, hidden_sections: ['store'], gates: { install_ios: true, install_android: false } })
  expect((await ask('POST /login', { body: { username: 'chief', password: 'correct horse 12' } })).status).toBe(200)
  await ask('POST /_control/settings', { body: { maintenance: false } })
  expect((await ask('POST /_control/settings', { body: { no_such: 1 } })).status).toBe(400)
})

test('bad luck comes on demand: refused, late, lost after the work was done, and dark', async () => {
  const mishap = (body: object): ReturnType<typeof ask> => ask('POST /_control/mishaps', { body: { path: '/api/register', times: 1, ...body } })
  await mishap({ kind: 'refuse', status: 409, error: 'نه' })
  expect(await ask('POST /register', { body: {} })).toMatchObject({ status: 409, body: { error: 'نه' } })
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
