import { beforeEach, expect, test } from 'vitest'
import { deviceMemory } from '../device'
import { $ } from '../dom'
import { S } from '../state'
import { applyAnnouncement, keepAnnouncement } from './announcement'

const bar = (): HTMLElement => $('#annBar')!
/** On the next screen. */
const say = (text: string): string => {
  S.announce = { text, kind: 'warn' }
  S.tab = S.tab === 'home' ? 'store' : 'home'
  applyAnnouncement()
  return bar().textContent
}

beforeEach(() => {
  deviceMemory.del('ann_dismissed')
  S.area = 'shop'
  $('#app')!.replaceChildren(
    ...['annBar', 'mainView', 'heard'].map(id => Object.assign(document.createElement('div'), { id })),
  )
})

test('closed words stay closed, changed ones show again', () => {
  expect(say(' امشب <b>قطع</b> ')).toBe('امشب <b>قطع</b>')
  $('button', bar())!.click()
  expect([bar().textContent, say('امشب <b>قطع</b>'), say('فردا')]).toEqual(['', '', 'فردا'])
})

test('not over the chats, and never in place of the call to open locked messages', () => {
  S.area = 'chat'
  expect(say('فردا')).toBe('')
  S.area = 'shop'
  bar().append(Object.assign(document.createElement('div'), { className: 'relog-bar', textContent: 'locked' }))
  expect(say('فردا')).toBe('locked')
})

test('it is read out with its first screen, not with each', () => {
  const heard = $('#heard')!
  say('تعمیرات')
  expect(heard.textContent).toBe('تعمیرات')
  heard.textContent = 'رضا: سلام'
  expect([say('تعمیرات'), heard.textContent]).toEqual(['تعمیرات', 'رضا: سلام'])
})

test('newer words push nothing down: they wait for the next screen, and open with the next start', () => {
  say('امشب')
  keepAnnouncement({ text: 'فردا', kind: 'info' })
  // The dock is drawn anew with each message that comes in.
  applyAnnouncement()
  expect(bar().textContent).toBe('امشب')
  delete S.announce
  bar().replaceWith(Object.assign(document.createElement('div'), { id: 'annBar' }))
  applyAnnouncement()
  expect(bar().textContent).toBe('فردا')
})
