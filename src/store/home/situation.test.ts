import { expect, test } from 'vitest'
import type { Service } from '../records'
import { situationOf, type Known, type Situation } from './situation'

const service = (id: number, fields: Partial<Service> = {}): Service => ({
  id,
  status: 'active',
  note: '',
  email: '',
  gb: 10,
  gb_left: 5,
  price: 0,
  expiry_at: null,
  created_at: id,
  ...fields,
})
const ended = { status: 'expired' } as const
const usedUp = { gb_left: 0 }
const paused = { status: 'disabled' } as const
const pastItsEnd = { expiry_at: 1 }
const renewsItself = { ...pastItsEnd, auto_renew: true }
const trial = { is_test: true }
const national = { service_type: 'national' } as const

const runsOn = (id: number, isOwn = true): Partial<Known> => ({ tunnel: 'connected', runs: { id, isOwn } })
/** When all of them had been bought, or up to `paid`. */
const picked = (id: number, paid = 9): Partial<Known> => ({ choice: { id, paid } })
const reseller = { reseller: true }

/** The name, the service that the switch acts on, and another one that works. */
type Seen = [name: Situation['name'], service?: number, next?: number]

test.each<[string, Service[] | null, Partial<Known>, Seen]>([
  ['a guest', null, { guest: true }, ['guest']],
  ['nothing is known yet', null, {}, ['reading']],
  ['neither network nor copy', null, { unread: true }, ['unread']],
  ['a newcomer, while a free test is made', [], { preparing: true }, ['preparing']],
  ['a newcomer who has to buy', [], {}, ['empty']],
  ['a free test', [service(1, trial)], {}, ['ready', 1]],
  ['a free test that is used up', [service(1, { ...trial, ...usedUp })], {}, ['testOver', 1]],
  ['bought over the free test', [service(2), service(1, trial)], {}, ['ready', 2, 1]],
  ['the same while the test is connected', [service(2), service(1, trial)], runsOn(1), ['outgrown', 1, 2]],
  ['the test is newer, and stays when the tunnel ends', [service(2, trial), service(1)], runsOn(2), ['ready', 2, 1]],
  ['one that is switched off', [service(1, paused)], {}, ['paused', 1]],
  ['switched off and used up', [service(1, { ...paused, ...usedUp })], {}, ['over', 1]],
  ['one that has ended', [service(1, ended)], {}, ['over', 1]],
  ['ended while the server says "active"', [service(1, pastItsEnd)], {}, ['over', 1]],
  ['ended since the server could be asked', [service(1, { ...pastItsEnd, ran: true })], {}, ['ready', 1]],
  ['the same, but it was used up before', [service(1, { ...pastItsEnd, ...usedUp, ran: true })], {}, ['over', 1]],
  ['ended, but it renews itself', [service(1, renewsItself)], {}, ['ready', 1]],
  ['used beyond its volume', [service(1, { gb_left: -0.01 })], {}, ['over', 1]],
  ['unlimited, of which some servers say 0', [service(1, { gb: 0, gb_left: 0 })], {}, ['ready', 1]],
  ['unlimited by name, used up by the panel’s word', [service(1, { gb: 0, used_up: true })], {}, ['over', 1]],
  ['an old list without volumes', [service(1, { gb_left: undefined })], {}, ['ready', 1]],

  ['nothing there yet, but paid for', [], { isOnItsWay: () => true }, ['onItsWay']],
  ['one that has ended, and its renewal is paid', [service(1, ended)], { isOnItsWay: () => true }, ['onItsWay', 1]],
  ['the same, and the list shows it', [service(1)], { isOnItsWay: () => true }, ['ready', 1]],

  ['two that work: the newest', [service(3), service(2)], {}, ['ready', 3, 2]],
  ['two that work: the picked one', [service(3), service(2)], picked(2), ['ready', 2, 3]],
  ['the newest is used up', [service(3, usedUp), service(2)], {}, ['ready', 2]],
  ['the picked one is used up, an older one works', [service(3, usedUp), service(2)], picked(3), ['ready', 2]],
  ['the picked one has ended', [service(3), service(2, ended)], picked(2), ['ready', 3]],
  ['one surely works, one may have renewed itself', [service(3, renewsItself), service(2)], {}, ['ready', 2, 3]],
  ['the same, and that one was picked', [service(3, renewsItself), service(2)], picked(3), ['ready', 3, 2]],
  ['one has ended, one may have renewed itself', [service(3, ended), service(2, renewsItself)], {}, ['ready', 2]],
  ['one has ended, one is only switched off', [service(3, ended), service(2, paused)], {}, ['paused', 2]],
  ['all have ended: the picked one', [service(3, ended), service(2, usedUp)], picked(2), ['over', 2]],

  ['a domestic one stands in for no other', [service(3, usedUp), service(1, national)], {}, ['over', 3]],
  ['not for the picked one either', [service(3, national), service(2, usedUp)], picked(2), ['over', 2]],
  ['nor under its tunnel', [service(3, usedUp), service(1, national)], runsOn(3), ['over', 3]],
  ['unless it was picked', [service(3, usedUp), service(1, national)], picked(1), ['ready', 1]],
  ['or bought since', [service(3, national), service(2, ended)], picked(2, 2), ['ready', 3]],
  ['or there was only a free test', [service(3, { ...trial, ...usedUp }), service(1, national)], {}, ['ready', 1]],
  ['a reseller’s other one is domestic', [service(2), service(1, national)], reseller, ['unpicked']],

  [
    'connected inside the country, then more is bought',
    [service(2), service(1, national)],
    runsOn(1),
    ['outgrown', 1, 2],
  ],
  ['connected, and a second one is bought', [service(2), service(1)], runsOn(1), ['ready', 1, 2]],
  ['used up while connected', [service(1, usedUp)], runsOn(1), ['over', 1]],
  ['the same, and another one works', [service(2), service(1, usedUp)], runsOn(1), ['replaced', 1, 2]],
  ['paid back while connected', [], runsOn(1), ['gone']],
  ['the same, and another one works', [service(2)], runsOn(1), ['replaced', undefined, 2]],
  ['connected by another account', [service(2)], runsOn(1, false), ['elsewhere']],
  ['connected, nobody knows with what', [service(2)], { tunnel: 'connected' }, ['ready', 2]],

  ['a reseller with one service', [service(1)], reseller, ['ready', 1]],
  ['a reseller with customers’ services', [service(2), service(1)], reseller, ['unpicked']],
  ['a reseller who has picked the own one', [service(2), service(1)], { ...reseller, ...picked(1) }, ['ready', 1]],
  [
    'a reseller whose own one is used up',
    [service(2), service(1, usedUp)],
    { ...reseller, ...picked(1) },
    ['unpicked'],
  ],
  ['the same while connected', [service(2), service(1, usedUp)], { ...reseller, ...runsOn(1) }, ['replaced', 1]],
])('%s', (_, services, known, seen) => {
  const { name, service, next } = situationOf({
    guest: false,
    reseller: false,
    services,
    unread: false,
    preparing: false,
    isOnItsWay: () => false,
    tunnel: 'idle',
    ...known,
  })
  expect([name, service?.id, next?.id]).toEqual([seen[0], seen[1], seen[2]])
})
