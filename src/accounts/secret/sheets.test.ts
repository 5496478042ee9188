import { expect, test } from 'vitest'
import { pairWith, SECRET } from './keys'
import { secretVerifySheet } from './sheets'
import { $ } from '../../core/dom'
import { S } from '../../core/state'

test('the signs are those of the keys in use: where the server shows another one for this device, there are none', async () => {
  const [own, peer, foreign] = await Promise.all([31, 32, 33].map(id => SECRET.makeKeys(id)))
  await pairWith(31, peer)
  const shown = async (id: number, my_pub?: string): Promise<string> => {
    S.secret!.set(id, { id, state: 'ready', ttl: 0, my_pub, peer_pub: foreign })
    await secretVerifySheet(id)
    return $('.sheet')!.textContent
  }
  expect(await shown(31, own)).toContain((await SECRET.fingerprint(own, peer))!.hex)
  expect(await shown(31, foreign)).toMatch(/^🔒 تأییدِ رمزنگاری\s*سرور به‌جای کلیدِ این دستگاه/)
  expect(await shown(34, own)).toMatch(/^🔒 تأییدِ رمزنگاری\s*کلیدِ این گفتگو روی دستگاهِ دیگری است/)
})
