import { expect, test } from 'vitest'
import { isVisible } from './visible'

test.each([
  ['رضا', true],
  ['🌹', true],
  ['', false],
  ['\u200C \u3164\u2800\u202E', false],
])('%j', (name, seen) => expect(isVisible(name)).toBe(seen))
