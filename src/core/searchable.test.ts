import { beforeEach, expect, test } from 'vitest'
import type { Message } from '../conversation/types'
import { app } from './app'
import { searchableText, searchSnippet } from './searchable'

const message = (fields: object): Message => ({ id: 5, type: 'text', text: 'سلام', ...fields }) as Message

beforeEach(() => {
  app.svcText = () => 'سارا به گروه پیوست'
})

test.each([
  ['words', {}, 'سلام'],
  ['a file by its caption and its name', { type: 'file', file_name: 'plan.pdf' }, 'سلام\nplan.pdf'],
  ['a service line as it is shown', { type: 'service', text: '{"k":"join"}' }, 'سارا به گروه پیوست'],
  ['sealed words that were opened', { enc: 1, _dec: true }, 'سلام'],
  ['sealed words that were not', { enc: 1 }, ''],
  ['a one-time photo', { type: 'image', view_ttl: -1 }, ''],
  ['a contact card', { type: 'contact', text: '{"name":"رضا"}' }, ''],
  ['a deleted one', { deleted: 1 }, ''],
])('a search reads %s', (_, fields, words) => expect(searchableText(message(fields))).toBe(words))

test('a hit shows the words around the first match', () => {
  const text = `${'a'.repeat(100)}كتاب${'b'.repeat(100)}`
  expect(searchSnippet(message({ text }), 'کتاب')).toBe(`…${text.slice(70, 160)}`)
  expect(searchSnippet(message({ text: `ab\n\nکتاب ${'c'.repeat(200)}` }), 'کتاب')).toBe(`ab کتاب ${'c'.repeat(82)}`)
  const split = `${'می\u200Cروم '.repeat(20)}کتاب`
  expect(searchSnippet(message({ text: split }), 'کتاب'), 'half-spaces before it move nothing').toMatch(/^….{30}کتاب$/)
})
