import { beforeEach, expect, test, vi } from 'vitest'
import type { ShellSim } from '../../shell/shell'

// The page learns at load whether it runs in a shell.
await import('../../shell/shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { syncDeviceContacts } = await import('./contact-sync')
const { $ } = await import('../core/dom')

const sent: { name: string; phone: string }[][] = []
const words = (): string => $('.toast')!.textContent
const done = vi.fn()

beforeEach(() => {
  done.mockReset()
  for (const kind of ['info', 'warn'] as const)
    vi.spyOn(console, kind).mockImplementation(() => {
      /* what it notes is no concern here */
    })
  sent.length = 0
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    const { contacts } = JSON.parse(body as string) as { contacts: (typeof sent)[number] }
    sent.push(contacts)
    return Response.json({ synced: contacts.length, contacts: [{ name: 'رضا', user: { id: 3 } }, { name: 'مریم' }] })
  })
})

test("nothing is read or sent without the owner's yes", async () => {
  shellSim.willAnswer('denied')
  await syncDeviceContacts(done)
  expect([words(), sent, done.mock.calls]).toEqual(['برای پیدا کردنِ دوستان، به مخاطبین دسترسی بده', [], []])
})

test('each number goes once, with its first name, in requests one after another, up to the limit', async () => {
  shellSim.allowContacts()
  shellSim.addressBook.splice(
    0,
    Infinity,
    { name: 'رضا', phones: ['0912 1', ' '] },
    { name: 'رضای شرکت', phones: ['09121', '09122'] },
    ...Array.from({ length: 8000 }, (_, at) => ({ name: '', phones: [`+1${at}`] })),
  )
  await syncDeviceContacts(done)
  expect(sent.map(({ length }) => length)).toEqual([1500, 1500, 1500, 1500])
  expect(sent[0]!.slice(0, 2)).toEqual([
    { name: 'رضا', phone: '09121' },
    { name: 'رضای شرکت', phone: '09122' },
  ])
  expect([words(), done.mock.calls.length]).toEqual(['۶۰۰۰ مخاطب همگام شد · ۱ نفرشون عضون! 🎉', 1])
})

test('a request that fails is no success', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ error: 'دفترچه پر است' }, { status: 400 }))
  await syncDeviceContacts(done)
  expect([words(), done.mock.calls]).toEqual(['خطا: دفترچه پر است', []])
})
