import { beforeEach, expect, test } from 'vitest'
import { namesakeNote } from './namesakes'
import { S } from '../state'
import type { Chat } from '../../chats/types'

beforeEach(() => {
  const chats = ['Ben Karimi', 'علی رضایی', '🌹', 'مهدی', 'امیر | Amir', 'واحد ۵'].map((title, at) => ({
    id: at,
    type: 'private',
    peer_id: at + 1,
    peer_username: `person_${at + 1}`,
    title,
  }))
  Object.assign(S, { chats: chats as Chat[], contacts: [] })
})

test.each([
  ['Ben Karimi', 1],
  [' ben  karimi\u200B', 1],
  ['Веn Кarimi ❤️', 1],
  ['\u0392en Karlmi\u3164 @ben', 1],
  ['علي\u200C رضايي', 2],
  ['عـلی رِضایی', 2],
  ['🌹\uFE0F', 3],
  ['Ben Karimian', 0],
  ['م\u06BEدی', 4],
  ['🌷', 0],
  ...['١میر', '۱میر', '|میر', 'ǀمیر', 'lمیر', 'امير!'].map((name): [string, number] => [`${name} Amir`, 5]),
  ['٤لی رضایی', 2],
  ['م۵دی', 4],
  ['علی | رضایی', 2],
  ['واحد ۴', 0],
  ['واحد 0', 0],
])('a stranger who calls themselves %j is told from person %i, and nobody from themselves', (name, like) => {
  expect(namesakeNote(9, name)?.text ?? '').toContain(like ? `@person_${like}<` : '')
  expect(!!namesakeNote(9, name)).toBe(!!like)
  expect(namesakeNote(like, name)).toBeUndefined()
})
