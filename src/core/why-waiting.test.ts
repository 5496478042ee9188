import { expect, test } from 'vitest'
import { EVERY_CHAT, waitsFor, type FileInLine, type InLine, type Line, type Wait } from './why-waiting'

const text = (at = 10, chatId = 3): InLine => ({ chatId, at })
const file = (at: number, more: Partial<FileInLine> = {}): FileInLine => ({
  chatId: 3,
  at,
  firstUntil: 0,
  stuck: false,
  goesUp: !more.isUp,
  isUp: false,
  ...more,
})
const up = (at: number, more: Partial<FileInLine> = {}): FileInLine => file(at, { isUp: true, ...more })
const met = (what: Wait['for'], until = 1500, chatId = 3): Partial<Line> => ({
  met: new Map([[chatId, { for: what, until }]]),
})

test.each<[what: string, one: InLine, line: Partial<Line>, waits: Wait['for'] | null, until?: number]>([
  ['a text', text(), {}, null],
  ['a text without a link', text(), { linked: false }, 'link'],
  ['a text behind a recording', text(), { files: [file(5, { firstUntil: Infinity })] }, 'file'],
  ['a text behind a photo, which has some seconds', text(), { files: [file(5, { firstUntil: 1500 })] }, 'file', 1500],
  ['a text behind a photo that took longer', text(), { files: [file(5, { firstUntil: 900 })] }, null],
  ['a text behind a film that goes up', text(), { files: [file(5)] }, null],
  ['a text behind a film whose turn has come', text(), { files: [up(5)] }, 'file'],
  ['a text behind a film that is up and waits for another', text(), { files: [file(4), up(5)] }, null],
  [
    'a text behind a recording that was refused',
    text(),
    { files: [file(5, { firstUntil: Infinity, stuck: true })] },
    null,
  ],
  [
    'a text before a recording, or beside one of another chat',
    text(),
    { files: [file(15, { firstUntil: Infinity }), file(5, { firstUntil: Infinity, chatId: 4 })] },
    null,
  ],
  ['a text in slow mode', text(), met('slowmode'), 'slowmode', 1500],
  ['a text in another chat than slow mode', text(10, 4), met('slowmode'), null],
  ['a text after slow mode', text(), met('slowmode', 900), null],
  ['a text of somebody who writes too much, in whatever chat', text(), met('rate', 1500, EVERY_CHAT), 'rate', 1500],
  ['a text whose readers’ keys are missing', text(), met('keys'), 'keys', 1500],
  ['a file before its way up', file(10), { linked: false, files: [file(5), up(6)], texts: [text(5)] }, null],
  ['a file behind two that go up', file(10), { files: [file(5), file(6)] }, 'file'],
  ['a recording behind two that go up', file(10, { firstUntil: Infinity }), { files: [file(5), file(6)] }, null],
  [
    'a file behind two that get no further',
    file(10),
    { files: [file(5, { stuck: true }), file(6, { stuck: true })] },
    null,
  ],
  [
    'a file that gets no further itself, behind two others',
    file(10, { stuck: true }),
    { files: [file(5, { stuck: true }), file(6)] },
    'file',
  ],
  ['a file that is up, behind another', up(10), { files: [file(5)] }, 'file'],
  ['a file that is up, behind one that is stuck', up(10), { files: [file(5, { stuck: true })] }, null],
  ['a file that is up, behind a text', up(10), { texts: [text(5)] }, 'text'],
  ['a file that is up, before a text', up(10), { texts: [text(15)] }, null],
  ['a file that is up, without a link', up(10), { linked: false }, 'link'],
  ['a file that is up, in slow mode', up(10), met('slowmode'), 'slowmode', 1500],
  ['a file that is up, so it is sealed', up(10), met('keys'), null],
])('%s', (_, one, line, waits, until = Infinity) => {
  expect(waitsFor(one, { now: 1000, linked: true, files: [], texts: [], met: new Map(), ...line })).toEqual(
    waits && { for: waits, until },
  )
})
