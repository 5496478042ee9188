// @vitest-environment node
import { expect, test } from 'vitest'
import { Someone } from '../chats/chat.fixture'
import '../chats'
import { ask, trialServer } from '../ground/trial'

trialServer()

test('a wallpaper is a preset or an own photo, and without one the service’s own counts', async () => {
  const [sara, reza] = await Promise.all([Someone.called('sara'), Someone.called('reza')])
  const photo = async (who: Someone): Promise<string> => {
    const body = new FormData()
    body.append('file', new File(['x'], 'sea.jpg'))
    return (await who.ask<{ file_path: string }>('POST /upload', body)).file_path
  }
  const [own, others] = [await photo(sara), await photo(reza)]
  const set = async (wallpaper: string | null): Promise<number> =>
    (await sara.ask<{ status: number }>('PATCH /me/wallpaper', { wallpaper })).status
  const kept = async (): Promise<unknown> =>
    (await sara.ask<{ me: { wallpaper: unknown } }>('GET /config')).me.wallpaper
  expect([await set(own), await kept(), await set(others), await set('https://vesk.test/a.jpg'), await kept()]).toEqual(
    [204, own, 404, 400, own],
  )
  expect([await set('preset:mint'), await kept()]).toEqual([204, 'preset:mint'])
  await ask('POST /_control/settings', { body: { default_wallpaper: 'preset:ocean' } })
  expect([await set(null), await kept()]).toEqual([204, 'preset:ocean'])
})
