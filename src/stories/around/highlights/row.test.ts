import { expect, test, vi } from 'vitest'
import { paintHighlights } from './row'
import { $ } from '../../../core/dom'
import { element, html } from '../../../core/markup'
import { S, type User } from '../../../core/state'
import type { ContextMenuItem } from '../../../core/ui/menu'

// The last choice is to delete it.
vi.mock('../../../core/ui/menu', () => ({ showCtx: (items: ContextMenuItem[]) => items.at(-1)![1]() }))

test('a highlight that a lost answer has deleted already leaves the page at the next try', async () => {
  S.me = { id: 3 } as User
  let there = true
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit) => {
    if (method === 'GET') return Response.json({ highlights: there ? [{ id: 8, title: 'سفر', cover: '' }] : [] })
    if (!there) return Response.json({ error: 'این هایلایت دیگر نیست' }, { status: 400 })
    there = false
    throw new TypeError('Failed to fetch')
  })
  const box = element(html`
    <div></div>
  `)
  document.body.append(box)
  await paintHighlights(box, 3)
  for (const told of ['اتصال به سرور برقرار نشد', 'هایلایت حذف شد']) {
    $('[data-highlight]', box)!.dispatchEvent(new Event('contextmenu'))
    await vi.waitFor(() => $('.ui-confirm [data-yes]')!.click())
    await vi.waitFor(() => expect($('.toast')!.textContent).toBe(told))
  }
  await vi.waitFor(() => expect($('[data-highlight]', box)).toBeNull())
})
