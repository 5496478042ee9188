import { afterEach, expect, test, vi } from 'vitest'
import { $ } from '../../core/dom'
import { closeTopLayer } from '../../core/frame/layers'
import { leaveRecording } from './leave-recording'
import { rest, voiceRec } from './recorders'

afterEach(() => rest(voiceRec))

test.each([[2.5, true], [10, false]])('a recording of %d s is cancelled at once: %s', (seconds, atOnce) => {
  const cancel = vi.fn()
  Object.assign(voiceRec, { active: true, elapsed: () => seconds, cancel })
  expect(leaveRecording()).toBe(true)
  expect(cancel).toHaveBeenCalledTimes(atOnce ? 1 : 0)
  if (atOnce) return
  // Another press takes the question away, and the recording goes on.
  expect($('.sheet')!.textContent).toContain('پیام صوتی')
  closeTopLayer()
  expect([$('.sheet'), cancel.mock.calls.length]).toEqual([null, 0])
})
