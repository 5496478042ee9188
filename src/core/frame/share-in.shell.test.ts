import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShellSim } from '../../../shell/shell'
import type { Chat } from '../../chats/types'

await import('../../../shell/shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { app } = await import('../app')
const { $, $$ } = await import('../dom')
const { Explained } = await import('../failures')
const { S } = await import('../state')
const { shareTargetSheet, takeShared } = await import('./share-in')

const CHATS = [
  { id: 1, type: 'private', title: 'سارا' },
  { id: 2, type: 'private', title: 'مخفی', secret: 1 },
  { id: 3, type: 'channel', title: 'کانالِ دیگران' },
  { id: 4, type: 'channel', title: 'کانالِ من', my_role: 'owner' },
  { id: 5, type: 'group', title: 'فقط مدیران', members_can_post: 0 },
  { id: 6, type: 'group', title: 'بی عکس', members_can_media: 0 },
  { id: 7, type: 'saved', title: '' },
  { id: 8, type: 'private', title: 'مخفیِ دیگر' },
] as Chat[]
const offered = (): number[] => $$('.sheet [data-chat]').map(row => Number(row.dataset.chat))
const photo = (name: string): File => new File([name], name, { type: 'image/jpeg' })

const toSendSheet = vi.fn(async (_files: File[]) => {})

beforeEach(() => {
  Object.assign(S, { me: { id: 1 }, guest: false, chats: CHATS, activeChat: null })
  app.isSecret = id => id === 8
  app.openChat = async id => {
    S.activeChat = CHATS.find(chat => chat.id === id)!
  }
  app.confirmMediaBatch = toSendSheet
})
afterEach(() => {
  $('.sheet-overlay')?.remove()
  $('#msgInput')?.remove()
})

test('only chats that would take it are offered, the saved messages first', () => {
  shareTargetSheet([], 'سلام')
  expect(offered()).toEqual([7, 1, 4, 6])
  shareTargetSheet([photo('a')], '')
  expect(offered()).toEqual([7, 1, 4])
  const search = $<HTMLInputElement>('.sheet input')!
  search.value = 'كانال'
  search.dispatchEvent(new Event('input'))
  expect(offered()).toEqual([4])
})

test('the words follow what is already typed, the files go to the send sheet, and nothing leaves before a pick', async () => {
  const field = document.body.appendChild(
    Object.assign(document.createElement('textarea'), { id: 'msgInput', value: 'ببین' }),
  )
  await shellSim.share({ text: 'سلام', files: [photo('a'), photo('b')] })
  await takeShared()
  expect($('.sheet h2')!.textContent).toBe('ارسال ۲ مورد به…')
  expect(toSendSheet).not.toHaveBeenCalled()

  $('.sheet [data-chat="1"]')!.click()
  await vi.waitFor(() => expect(toSendSheet).toHaveBeenCalledOnce())
  const [files] = toSendSheet.mock.calls[0]!
  expect(await Promise.all(files.map(file => file.text()))).toEqual(['a', 'b'])
  expect(field.value).toBe('ببین\nسلام')
  expect(shellSim.calls.at(-1)?.name).toBe('shareClear')
})

test("a guest's share waits for an account", async () => {
  S.guest = true
  await shellSim.share({ text: 'سلام' })
  await takeShared()
  expect($('.sheet')).toBeNull()
  S.guest = false
  await takeShared()
  expect($('.sheet h2')!.textContent).toBe('ارسال متن به…')
})

test('a phone that is still opening its list offers the chats from the device, though the server stays silent', async () => {
  S.chats = []
  app.refreshChats = () =>
    new Promise(() => {
      /* a shutdown */
    })
  app.chatsKnown = async () => {
    S.chats = CHATS
  }
  await shellSim.share({ text: 'سلام' })
  void takeShared()
  await vi.waitFor(() => expect(offered()).toEqual([7, 1, 4, 6]))
})

test('whoever has no chat yet keeps it for themselves; without a network the sheet waits with it', async () => {
  S.chats = []
  app.chatsKnown = app.refreshChats = async () => {}
  const field = document.body.appendChild(Object.assign(document.createElement('textarea'), { id: 'msgInput' }))
  await shellSim.share({ text: 'سلام' })
  await takeShared()
  const made = (app.privateChat = vi.fn(async () => {
    throw new Explained('اتصال به سرور برقرار نشد')
  }))
  $('.sheet [data-chat]')!.click()
  await vi.waitFor(() => expect($('.toast')?.textContent).toBe('اتصال به سرور برقرار نشد'))
  made.mockResolvedValue(CHATS[6] as never)
  await vi.waitFor(() => expect($('.sheet .is-busy')).toBeNull())
  $('.sheet [data-chat]')!.click()
  await vi.waitFor(() => expect(field.value).toBe('سلام'))
  expect(S.activeChat?.type).toBe('saved')
  expect($('.sheet')).toBeNull()
})

test("files that can't be read are counted, the others go on", async () => {
  await shellSim.share({ files: [photo('a'), new File([], 'empty')] })
  await takeShared()
  expect($('.toast')!.textContent).toBe('۱ مورد بزرگ‌تر از حدِ مجاز بود یا خوانده نشد')
  expect($('.sheet h2')!.textContent).toBe('ارسال عکس به…')
})
