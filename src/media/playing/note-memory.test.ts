import { beforeEach, expect, test } from 'vitest'
import { getNotePos, isVoiceHeard, keepHeard, nextSpeed, setNotePos, speedLabel, voiceSpeed } from './note-memory'

beforeEach(() => localStorage.clear())

test('unknown speeds count as the ordinary one, and the last is followed by the first', () => {
  expect(
    ['3', 'x', '1.5', '2'].map(kept => {
      localStorage.setItem('voiceSpeed', kept)
      return [voiceSpeed(), nextSpeed()]
    }),
  ).toEqual([
    [1, 1.5],
    [1, 1.5],
    [1.5, 2],
    [2, 1],
  ])
  expect(speedLabel(1.5)).toBe('۱٫۵×')
})

test('of the notes that were heard the oldest are forgotten', () => {
  for (let id = 1; id <= 801; id++) keepHeard(id)
  keepHeard(801)
  expect([1, 2, 801].map(isVoiceHeard)).toEqual([false, true, true])
})

test('a note goes on where it was left, unless that was its beginning; unreadable memories are none', () => {
  setNotePos(5, 40)
  setNotePos(6, 0.8)
  expect([getNotePos(5), getNotePos(6)]).toEqual([40, 0])
  setNotePos(5, 0)
  expect(localStorage.getItem('notePos')).toBe('{}')
  localStorage.setItem('notePos', '[1')
  localStorage.setItem('heardNotes', '{}')
  expect([getNotePos(5), isVoiceHeard(5)]).toEqual([0, false])
})
