import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { invoiceText } from './invoice'
import type { Service } from '../records'
import { outside } from '../../core/i18n/lang'
import { Phrases } from '../../core/i18n/phrases'
import { S, type User } from '../../core/state'

test('an invoice leaves the app in the language of the screen, and says whose it is', () => {
  const phrases = new Phrases(readFileSync('src/core/i18n/english.txt', 'utf8'))
  vi.spyOn(outside, 'words').mockImplementation(text => phrases.trPhrase(text) ?? text)
  Object.assign(S, { appName: 'Vesk', me: { display_name: 'سارا احمدی', username: 'sara' } as User })
  const text = invoiceText({
    id: 4,
    note: 'sara_phone',
    gb: 50,
    days: 1,
    price: 149_000,
    service_type: 'regular',
    created_at: 1_798_300_000,
  } as Service)
  expect(text.replace(/[\u2068\u2069]/g, '')).toBe(`Invoice Vesk #4
Buyer: سارا احمدی (@sara)
Service: sara_phone · VIP (international)
Data: 50 GB · Duration: 1 day
Amount: 149,000 Toman
Date: 1405/10/5`)
})
