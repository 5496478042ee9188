import { expect, test } from 'vitest'
import { deviceLabel } from './device-label'

test.each([
  ['Mozilla/5.0 (Windows NT 10.0) AppleWebKit Chrome/120 Safari/537 Edg/120', 'Edge · ویندوز'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17 like Mac OS X) CriOS/120 Safari/604', 'Chrome · iOS'],
  ['Mozilla/5.0 (Linux; Android 13; wv) Chrome/120', 'Chrome · اندروید · اپ'],
  ['', 'دستگاه ناشناس'],
  ['x'.repeat(50), 'x'.repeat(42)],
])('%j is %j', (agent, label) => {
  expect(deviceLabel(agent)).toBe(label)
})
