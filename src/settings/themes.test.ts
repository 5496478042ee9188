import { readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { tell } from '../core/announce'
import { app } from '../core/app'
import { S } from '../core/state'
import './index'
import { applyTheme, curTheme, setTheme, THEMES, toggleTheme } from './themes'
import { fontSizeSheet, themeSheet } from './theme-sheet'

const look = (): (string | undefined)[] => [
  document.documentElement.dataset.theme,
  document.documentElement.dataset.themeName,
]
let dark = false
const scheme = Object.assign(new EventTarget(), {})
Object.defineProperty(scheme, 'matches', { get: () => dark })

beforeEach(() => {
  localStorage.clear()
  dark = false
  vi.stubGlobal('matchMedia', () => scheme)
})

test.each([
  [null, null, 'sand'],
  [null, 'rose', 'rose'],
  ['carbon', 'rose', 'carbon'],
  ['', '', 'sand'],
  ['light', null, 'day'],
  ['dark', null, 'night'],
  ['gone', 'rose', 'sand'],
  ['constructor', null, 'sand'],
])('own pick %j and default %j give %s', (own, fallback, expected) => {
  if (own !== null) localStorage.setItem('theme', own)
  if (fallback !== null) localStorage.setItem('theme_default', fallback)
  expect(curTheme()).toBe(expected)
})

test('"system" follows the phone at once, the others do not', () => {
  setTheme('system')
  expect(look()).toEqual(['light', 'system'])
  dark = true
  scheme.dispatchEvent(new Event('change'))
  expect(look()).toEqual(['dark', 'system'])
  setTheme('sand')
  scheme.dispatchEvent(new Event('change'))
  expect(look()).toEqual(['light', 'sand'])
})

test('the quick flip goes by what is seen; an unknown name changes nothing', () => {
  setTheme('carbon')
  toggleTheme()
  expect(look()).toEqual(['light', 'day'])
  toggleTheme()
  setTheme('nonsense')
  expect([localStorage.getItem('theme'), ...look()]).toEqual(['night', 'dark', 'night'])
})

test('a pick in the sheet applies, closes it and draws the open chat list again', () => {
  const view = document.createElement('main')
  view.id = 'mainView'
  document.body.append(view)
  S.tab = 'chats'
  const drawn = (app.renderChatsTab = vi.fn())
  const picked = vi.fn()
  applyTheme()
  themeSheet(picked)
  expect(document.querySelectorAll('[data-pick]')).toHaveLength(Object.keys(THEMES).length)
  expect(document.querySelector('[aria-pressed="true"]')?.textContent).toContain('شنیِ گرم')
  document.querySelector<HTMLElement>('[data-pick="ocean"]')!.click()
  expect(look()).toEqual(['light', 'ocean'])
  expect(document.querySelector('.sheet')).toBeNull()
  expect([drawn.mock.calls, picked.mock.calls.length]).toEqual([[[view]], 1])
})

test('a text size shows at once and the sheet stays', () => {
  localStorage.setItem('msgFontSize', '17')
  const done = vi.fn()
  fontSizeSheet(done)
  const marked = (): string | undefined => document.querySelector<HTMLElement>('[aria-checked="true"]')?.dataset.size
  expect(marked()).toBe('15')
  document.querySelector<HTMLElement>('[data-size="18"]')!.click()
  expect([
    marked(),
    localStorage.getItem('msgFontSize'),
    document.documentElement.style.getPropertyValue('--fs-msg'),
  ]).toEqual(['18', '18', '18px'])
  expect(done).toHaveBeenCalledWith(18)
})

test('the text size of last time stands from the start', () => {
  localStorage.setItem('msgFontSize', '16')
  tell('onStart')
  expect(document.documentElement.style.getPropertyValue('--fs-msg')).toBe('16px')
})

// The style sheet's own promise: words stay readable in every theme.
test.each(Object.keys(THEMES))('%s has text that can be read', name => {
  const css = readFileSync('src/core/ui/tokens.css', 'utf8')
    .replace(/\/\*[^]*?\*\//g, '')
    .replace(/\s+/g, ' ')
    .replaceAll("'", '"')
  const palette = (selector: string): [string, string][] => {
    const block = css.split('}').find(one => one.split('{')[0]!.trim() === selector) ?? ''
    return [...block.matchAll(/--([\w-]+):\s*(#\w{6})\b/g)].map(([, token, colour]) => [token!, colour!])
  }
  const colours = new Map([
    ...palette(':root, [data-theme]'),
    ...(THEMES[name]!.base === 'dark' ? palette('[data-theme="dark"]') : []),
    ...palette(`[data-theme-name="${name}"]`),
  ])
  const light = (token: string): number =>
    [1, 3, 5]
      .map(at => parseInt(colours.get(token)!.slice(at, at + 2), 16) / 255)
      .map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
      .reduce((sum, part, i) => sum + part * [0.2126, 0.7152, 0.0722][i]!, 0)
  const weak = [
    ...['text', 'muted', 'accent-text', 'danger', 'success', 'warning'].flatMap(ink =>
      ['bg', 'surface', 'raised', 'sunken', 'incoming'].map(ground => [ink, ground] as const),
    ),
    ['on-own', 'own'],
    ['own-muted', 'own'],
    ['own-link', 'own'],
    ['on-action', 'action'],
    ['text', 'plain'],
  ].filter(([ink, ground]) => {
    const [more, less] = [light(ink!), light(ground!)].sort((a, b) => b - a) as [number, number]
    return (more + 0.05) / (less + 0.05) < 4.5
  })
  expect(weak).toEqual([])
})
