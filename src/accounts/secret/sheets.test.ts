import { expect, test } from 'vitest'
import { publicHalfAt, SECRET } from './keys'
import { keepSecretChat } from './list'
import { secretVerifySheet } from './sheets'
import { me } from '../chat.fixture'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { offWipe } from '../../core/net/offline'
import { S } from '../../core/state'
import { play } from '../../../tests/helpers/others'

test('the signs are those of the keys in use, whatever the server says of them; those of a new key are to be compared again', async () => {
  Object.assign(S, { me, secretLoaded: true })
  play(app, { syncRelogStrip: () => {}, tryAgainToOpen: () => {}, openPreviews: () => {} })
  const [own, peer, foreign] = await Promise.all([31, 32, 33].map(id => SECRET.makeKeys(id)))
  const told = { state: 'ready', ttl: 0, peer: { id: 9, display_name: 'رضا' } }
  const shown = async (id: number, my_pub?: string): Promise<string> => {
    await keepSecretChat({ ...told, id, my_pub, peer_pub: id === 31 ? peer : foreign })
    await secretVerifySheet(id)
    return $('.sheet')!.textContent
  }
  const { hex } = (await SECRET.fingerprint(own, peer))!
  expect(await shown(31, own)).toContain(hex)
  expect(await shown(31, foreign)).toContain(hex)
  expect(await shown(34, own)).toContain('کلیدِ این گفتگو روی دستگاهِ دیگری است')

  const isNew = async (id: number): Promise<unknown> => {
    await SECRET.makeKeys(id)
    // The server may give the same friend another number.
    const peer = { id, display_name: 'رضا' }
    await keepSecretChat({ ...told, peer, id, peer_pub: foreign, my_pub: await publicHalfAt(id) })
    return S.secret!.get(id)!.uncompared
  }
  expect(await isNew(35)).toBe(true)
  await secretVerifySheet(35)
  expect([S.secret!.get(35)!.uncompared, await isNew(35)]).toEqual([false, false])
  // What a sign-out takes away.
  await offWipe(me.id)
  expect([await isNew(35), await isNew(36)]).toEqual([false, true])
})
