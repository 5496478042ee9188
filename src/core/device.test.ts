import { IDBFactory } from 'fake-indexeddb'
import { expect, test, vi } from 'vitest'
import { deviceMemory, latestKept, restoreLatest } from './device'
import { offGet, offPut } from './net/offline'

vi.stubGlobal('indexedDB', new IDBFactory())
/** What the browser has written down when the app is killed. */
const disk = (): (() => void) => {
  const written = deviceMemory.keys().map(key => [key, localStorage.getItem(key)!] as const)
  return () => {
    localStorage.clear()
    for (const [key, value] of written) localStorage.setItem(key, value)
  }
}

test('a killed app finds its latest words, key, lock and look, and nothing that was taken away; a mere reload changes nothing', async () => {
  deviceMemory.set('draft:7:1', 'فرستاده')
  deviceMemory.set('vesk_tok', 'ended')
  deviceMemory.set('lock:8', 'off')
  const killed = disk()
  deviceMemory.set('lock:7', 'on')
  deviceMemory.setJson('e2ee_priv_7', { d: 'key' })
  for (const key of ['push_off', 'theme', 'whatever']) deviceMemory.set(key, '1')
  for (const key of ['draft:7:1', 'vesk_tok', 'lock:8']) deviceMemory.del(key)
  expect(JSON.stringify(await offGet('kv', 'latest')), 'what is taken away leaves no copy').not.toMatch(/فرستاده|ended/)
  for (let starts = 0; starts < 2; starts++) {
    killed()
    await restoreLatest()
    expect(
      deviceMemory
        .keys()
        .filter(key => key !== 'latest')
        .sort(),
    ).toEqual(['e2ee_priv_7', 'lock:7', 'push_off', 'theme', 'whatever'])
    expect(deviceMemory.get('lock:7')).toBe('on')
  }

  // The page was left before the database had the removal.
  const before = await offGet('kv', 'latest')
  deviceMemory.del('lock:7')
  await offPut('kv', 'latest', before)
  await restoreLatest()
  expect(deviceMemory.get('lock:7')).toBeNull()
})

test('an app that opens before its slow database has answered still finds the words it was killed over', async () => {
  deviceMemory.set('draft:7:1', 'قدیمی')
  const killed = disk()
  deviceMemory.set('draft:7:1', 'نیمه‌کاره')
  deviceMemory.set('theme', 'dawn')
  await offGet('kv', 'latest')
  killed()
  const restored = restoreLatest()
  deviceMemory.set('theme', 'neon')
  await restored
  expect(['draft:7:1', 'theme'].map(deviceMemory.get)).toEqual(['نیمه‌کاره', 'neon'])
})

test('on a full phone the latest words outlast a killed app too, also a second one; once there is room they lie where all others do', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  const killed = disk()
  deviceMemory.set('draft:7:2', 'نیمه')
  deviceMemory.setJson('queued:7:a', { preview: 'سلام' })
  deviceMemory.set('draft:7:2', 'نیمه‌کاره')
  for (let starts = 0; starts < 2; starts++) {
    await latestKept()
    killed()
    expect(deviceMemory.get('draft:7:2')).toBeNull()
    await restoreLatest()
    expect([deviceMemory.get('draft:7:2'), deviceMemory.json('queued:7:a')]).toEqual(['نیمه‌کاره', { preview: 'سلام' }])
  }
  put.mockRestore()
  deviceMemory.del('queued:7:a')
  await latestKept()
  await vi.waitFor(async () => expect((await indexedDB.databases()).map(({ name }) => name)).toEqual(['vesk-off']))
  expect(await offGet('kv', 'latest')).toMatchObject({
    'draft:7:2': { value: 'نیمه‌کاره' },
    'queued:7:a': { value: null },
  })
})
