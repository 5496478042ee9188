import { expect, test } from 'vitest'
import { newerBuild } from './builds'

test.each([
  ['1.9.100', '1.9.99', true],
  ['2.1', '2.0.9', true],
  ['2.0', '2.0.0', false],
  ['2.0.1', '2.0.2', false],
  ['', '2.0.2', false],
  [' 3 ', '2.9', true],
])('%j is newer than %j: %j', (one, other, newer) => {
  expect(newerBuild(one, other)).toBe(newer)
})
