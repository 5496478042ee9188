import { expect, test, vi } from 'vitest'
import { api } from '../../core/net/api'
import { ck, offPut } from '../../core/net/offline'
import { savedLinks, saveLinks, type Service, type ServiceLive } from '../records'
import { connectLinks, keepLinks } from './connect-links'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))

const GB = 2 ** 30
const service: Service = {
  id: 1,
  status: 'active',
  note: '',
  email: '',
  gb: 10,
  days: 30,
  price: 5000,
  expiry_at: null,
  created_at: 0,
}
const live: ServiceLive = {
  sub_url: null,
  links: ['vless://a'],
  used: 0,
  totalGB: 10 * GB,
  expiryTime: 0,
  enable: true,
}

test.each<[string, Partial<Service>, Partial<ServiceLive>, string]>([
  ['has ended', { status: 'expired' }, {}, 'این سرویس تمام شده'],
  ['ended while the app stood open', { expiry_at: 1000 }, {}, 'این سرویس تمام شده'],
  ['has no volume left', {}, { used: 10 * GB }, 'این سرویس تمام شده'],
  ['was a test and is used up', { is_test: true }, { used: 10 * GB }, 'تستت تمام شد'],
  ['is switched off', { status: 'disabled' }, {}, 'غیرفعال'],
])(
  "a service that %s: its owner hears of it, and the phone isn't sent to look for dead servers",
  async (_, record, figures, words) => {
    await saveLinks(1, live)
    vi.mocked(api).mockResolvedValue({ service: { ...service, ...record }, live: { ...live, ...figures } })
    await expect(connectLinks(1)).rejects.toThrow(words)
  },
)

test.each([
  ['this morning', 8, 'vless://kept'],
  ['days ago', 50, 'vless://a'],
])('links that were read %s: what lies here for a shutdown is no older than a day', async (_, hours, link) => {
  await offPut('kv', ck('svc/1'), { v: { sub_url: null, links: ['vless://kept'] }, at: Date.now() - hours * 3_600_000 })
  vi.mocked(api).mockResolvedValue({ service, live })
  await keepLinks([service])
  await vi.waitFor(async () => expect((await savedLinks(1))!.links).toEqual([link]))
})
