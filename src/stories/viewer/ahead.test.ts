import { expect, test } from 'vitest'
import { following, startIdx } from './ahead'
import type { StoryGroup } from '../types'

/** Small letters have been seen. */
const people = (...names: string[]): StoryGroup[] =>
  names.map(
    stories =>
      ({
        stories: Array.from(stories).map(caption => ({ caption, viewed: caption === caption.toLowerCase() })),
      }) as StoryGroup,
  )

test.each([
  ['the rest of the same person', people('ABC', 'D'), 0, 0, 'BC'],
  ['then the next one, from what is new', people('AB', 'cDE'), 0, 0, 'BD'],
  ['over people without stories', people('A', '', 'b', 'C'), 0, 0, 'bC'],
  ['nothing after the last', people('A', 'B'), 1, 0, ''],
])('fetched ahead: %s', (_, groups, gi, idx, found) => {
  expect(
    following({ groups, gi, idx })
      .map(({ caption }) => caption)
      .join(''),
  ).toBe(found)
})

test('somebody all of whose stories were seen begins with the first', () => {
  expect(people('abC', 'abc').map(startIdx)).toEqual([2, 0])
})
