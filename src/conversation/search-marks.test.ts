import { beforeEach, expect, test } from 'vitest'
import { clearSearchMarks, markSearchHit } from './search-marks'
import { drawn, openTestChat, said } from './rows/rows.fixture'
import { $$ } from '../core/dom'

beforeEach(() => openTestChat())

test('each place is marked as it is written, the stamp never; afterwards the words are as they were', () => {
  const message = said({ text: 'می\u200Cروم ۱۲ بار، **ميروم** فردا <b>ميروم</b>' })
  const thread = document.createElement('div')
  thread.id = 'messages'
  thread.append(drawn(message))
  document.body.replaceChildren(thread)
  const before = thread.textContent
  const nodes = $$('.text', thread)[0]!.childNodes.length
  const marked = (query: string): string[] => {
    markSearchHit(message.id, query)
    return $$('mark').map(mark => mark.textContent)
  }
  expect(marked('میروم')).toEqual(['می\u200Cروم', 'ميروم', 'ميروم'])
  expect(marked('12')).toEqual(['۱۲'])
  expect(marked(':'), 'the time is no part of the words').toEqual([])
  marked('فردا')
  clearSearchMarks()
  expect([thread.textContent, $$('.text', thread)[0]!.childNodes.length]).toEqual([before, nodes])
})
