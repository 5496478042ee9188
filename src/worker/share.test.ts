import { expect, test, vi } from 'vitest'
import { MemoryCaches } from './caches.fixture'
import { takeShare } from './share'

test('twenty files wait for the page, the rest and the empty ones do not', async () => {
  const stored = new MemoryCaches()
  vi.stubGlobal('caches', stored)
  const form = new FormData()
  form.append('files', new File([], 'empty.txt'))
  for (let n = 0; n < 25; n++) form.append('files', new File([String(n)], `عکس ${n}.png`, { type: 'image/png' }))
  form.append('text', 'ببین')
  form.append('url', 'https://vesk.test/a')

  const answer = await takeShare(
    new Request('https://vesk.test/share-target', { method: 'POST', body: form }),
    'https://vesk.test/',
  )
  expect([answer.status, answer.headers.get('location')]).toEqual([303, 'https://vesk.test/?share=1'])
  const cache = await stored.open('vesk-share')
  expect(await (await cache.match('/__share/meta'))!.json()).toEqual({
    n: 20,
    text: 'ببین\nhttps://vesk.test/a',
    subject: '',
    skipped: 5,
  })
  const last = (await cache.match('/__share/19'))!
  expect([
    await last.text(),
    decodeURIComponent(last.headers.get('x-name')!),
    last.headers.get('content-type'),
  ]).toEqual(['19', 'عکس 19.png', 'image/png'])
  expect(await cache.match('/__share/20')).toBeUndefined()
})
