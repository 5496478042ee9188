import { expect, test, vi } from 'vitest'
import { highlightMaker } from './making'

test.each([
  ['was there already', [{ id: 7, title: 'سفر', count: 2 }], 1],
  ['had not arrived', [{ id: 7, title: 'سفر', count: 1 }], 2],
  ['had not arrived, beside another one of the same name and size', [{ id: 8, title: 'سفر', count: 2 }], 2],
])('after a lost answer a highlight that %s', async (_, highlights, posts) => {
  const posted = vi.fn()
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    if (/\d$/.test(url))
      return Response.json({ group: { stories: (url.endsWith('7') ? [1, 2] : [5, 6]).map(id => ({ id })) } })
    if (method === 'GET') return Response.json({ highlights })
    posted()
    if (posted.mock.calls.length === 1) throw new TypeError('the link fell')
    return new Response(null, { status: 204 })
  })
  const make = highlightMaker()
  const given = { title: 'سفر', cover: '', story_ids: [1, 2] }
  await expect(make(given)).rejects.toThrow()
  await make(given)
  expect(posted).toHaveBeenCalledTimes(posts)
})
