import { expect, test, vi } from 'vitest'
import { $ } from '../../core/dom'
import { api, ApiError } from '../../core/net/api'
import { GUEST_ME, S } from '../../core/state'
import { closeSheet } from '../../core/ui/sheet'
import { resellerRequestSheet } from './application'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))

test('what somebody wrote for their application is there again until it was sent', async () => {
  S.me = { ...GUEST_ME, id: 7, role: 'user' }
  vi.mocked(api).mockRejectedValue(new ApiError('', { offline: true }))
  const open = async (): Promise<HTMLTextAreaElement> => {
    closeSheet()
    await resellerRequestSheet()
    return $<HTMLTextAreaElement>('.sheet textarea')!
  }
  const field = await open()
  field.value = 'یک کانال دارم'
  field.dispatchEvent(new Event('input', { bubbles: true }))
  expect((await open()).value).toBe('یک کانال دارم')
  vi.mocked(api).mockResolvedValue({})
  $('.sheet .main')!.click()
  await vi.waitFor(() => expect($('.toast')).not.toBeNull())
  expect((await open()).value).toBe('')
})
