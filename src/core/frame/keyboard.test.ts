import { beforeEach, expect, test, vi } from 'vitest'
import { deviceMemory } from '../device'
import { appRoot } from '../dom'
import { element, html } from '../markup'

/** What a phone tells of its window and of the part of it that is seen. */
const phone = Object.assign(new EventTarget(), { height: 800, offsetTop: 0, scale: 1 })
vi.stubGlobal('visualViewport', phone)
vi.stubGlobal('requestAnimationFrame', (draw: () => void) => {
  draw()
  return 1
})
vi.stubGlobal('screen', { height: 844 })
const back = vi.fn()
vi.stubGlobal('scrollTo', back)
const resize = (inner: number, seen: number, offsetTop = 0, scale = 1): void => {
  vi.stubGlobal('innerHeight', inner)
  Object.assign(phone, { height: seen, offsetTop, scale })
  phone.dispatchEvent(new Event('resize'))
}
const state = (): unknown[] => [
  appRoot.style.height,
  appRoot.style.top,
  document.body.classList.contains('kb-open'),
  deviceMemory.get('kbh'),
]

vi.stubGlobal('innerWidth', 390)
deviceMemory.set('kbh', '844:300')
const { setupKeyboardInset, wireDockHiding } = await import('./keyboard')
setupKeyboardInset()
wireDockHiding()
const field = document.createElement('textarea')
document.body.append(field)

beforeEach(() => {
  field.blur()
  resize(800, 800)
  deviceMemory.del('kbh')
  back.mockClear()
})

test('a height measured with the phone held the other way is not restored', () => {
  expect(document.documentElement.style.getPropertyValue('--kb-h')).toBe('')
})

test('iPhone: the frame follows what is seen, and stands again when the keyboard is gone', () => {
  field.focus()
  resize(800, 464, 120)
  expect(state()).toEqual(['464px', '120px', true, '390:336'])
  field.blur()
  resize(800, 800, 20)
  expect(state()).toEqual(['', '', false, '390:336'])
  expect(back).toHaveBeenCalledWith(0, 0)
})

test.each<[string, number, number, number, unknown[]]>([
  ['Android makes the window smaller', 480, 480, 1, ['', '', true, '390:320']],
  ['a browser bar is no keyboard', 650, 650, 1, ['', '', false, null]],
  ['a zoomed page is not measured', 800, 400, 2, ['', '', false, null]],
  ['nothing that large is a keyboard', 200, 200, 1, ['', '', true, null]],
])('%s', (_name, inner, seen, scale, expected) => {
  field.focus()
  resize(inner, seen, 0, scale)
  expect(state()).toEqual(expected)
})

test("a keyboard that comes late finds its field, and a sheet's foot doesn't hide it", () => {
  vi.useFakeTimers()
  const sheet = document.createElement('div')
  const box = (top: number, bottom: number) => () => new DOMRect(0, top, 300, bottom - top)
  sheet.style.cssText = 'overflow-y: auto; scroll-padding-bottom: 100px'
  Object.defineProperties(sheet, { scrollHeight: { value: 900 }, clientHeight: { value: 250 } })
  sheet.getBoundingClientRect = box(50, 300)
  document.body.append(sheet)
  const inside = sheet.appendChild(document.createElement('input'))
  inside.getBoundingClientRect = box(230, 270)
  inside.focus()
  vi.runAllTimers()
  sheet.scrollTop = 0
  resize(300, 300)
  vi.runAllTimers()
  expect(sheet.scrollTop).toBe(70)
  vi.useRealTimers()
  sheet.remove()
})

test.each([
  [
    html`
      <textarea></textarea>
    `,
    true,
  ],
  [
    html`
      <input type="tel" />
    `,
    true,
  ],
  [
    html`
      <span contenteditable="plaintext-only" tabindex="0"></span>
    `,
    true,
  ],
  [
    html`
      <textarea readonly></textarea>
    `,
    false,
  ],
  [
    html`
      <input type="checkbox" />
    `,
    false,
  ],
])('the dock makes room at once for what one types into: %s', (markup, makesRoom) => {
  const touched = element(markup)
  document.body.append(touched)
  touched.focus()
  expect(document.body.classList.contains('kb-open')).toBe(makesRoom)
  touched.remove()
})
