import { expect, test } from 'vitest'
import { chooseService } from './choose-service'
import type { Service } from '../records'

const service = (id: number, fields: Partial<Service> = {}): Service => ({
  id,
  status: 'active',
  note: '',
  email: '',
  gb: 10,
  gb_left: 5,
  price: 0,
  expiry_at: null,
  created_at: 0,
  ...fields,
})
const ended = { status: 'expired' } as const
const usedUp = { gb_left: 0 }
const pastItsEnd = { expiry_at: 1 }
const renewsItself = { ...pastItsEnd, auto_renew: true }

test.each<[string, Service[], { acting?: number; picked?: number }, number]>([
  ['nothing without any', [], { acting: 1, picked: 1 }, 0],
  ['the newest', [service(3), service(2)], {}, 3],
  ['the one it acts on already', [service(3), service(2)], { acting: 2 }, 2],
  ['the one picked by hand, whatever it acts on', [service(3), service(2), service(1)], { acting: 3, picked: 1 }, 1],
  ['another while the picked one has ended', [service(3), service(2, ended)], { picked: 2 }, 3],
  ['another once the one it acts on has ended', [service(3, pastItsEnd), service(2)], { acting: 3 }, 2],
  ['the one bought since the picked one was used up', [service(3), service(2, usedUp)], { picked: 2 }, 3],
  ['the used up one while its tunnel runs', [service(3), service(2, usedUp)], { acting: 2, picked: 2 }, 2],
  ['the picked one, used up, where only an older one is left', [service(3, usedUp), service(2)], { picked: 3 }, 3],
  ['one that surely works before one that may have renewed itself', [service(3, renewsItself), service(2)], {}, 2],
  ['one that may have renewed itself before one that has ended', [service(3, ended), service(2, renewsItself)], {}, 2],
  ['the newest where all have ended', [service(3, ended), service(2, ended)], {}, 3],
  ['the one it acts on where all have ended', [service(3, ended), service(2, ended)], { acting: 2 }, 2],
])('the switch acts on %s', (_, services, { acting = 0, picked }, chosen) => {
  expect(chooseService(services, acting, picked)).toBe(chosen)
})
