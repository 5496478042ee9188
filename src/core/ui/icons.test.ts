import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { iconNames } from '../../../scripts/icon-names'
import { element, type Markup } from '../markup'
import { I, MI, SET_IC, icon, iconOf } from './icons'
import { mountIcons } from './sprite'

test('every drawing that the source asks for is in the page once, however often it is mounted', () => {
  mountIcons()
  mountIcons()
  const drawn = [...document.querySelectorAll('symbol')].map(symbol => symbol.id)
  expect(new Set(drawn).size).toBe(drawn.length)
  const asked = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .flatMap(file => iconNames(readFileSync(join('src', file), 'utf8')).map(name => ({ file, name })))
  expect(asked.length).toBeGreaterThan(80)
  expect(
    asked.filter(({ name }) => !drawn.includes(`i-${name}`)),
    'run scripts/icon-sprite.ts',
  ).toEqual([])
})

test('a key that came as data finds its drawing or none', () => {
  const tables: Record<string, Markup>[] = [SET_IC, I]
  expect(iconOf('support', ...tables)).toBe(SET_IC.support)
  expect(iconOf('dl', ...tables)).toBe(I.dl)
  expect(iconOf('constructor', ...tables)).toBeUndefined()
  expect([I, MI, SET_IC].map(table => Object.keys(table).length)).toEqual([59, 35, 45])
})

test('arrows that follow the reading turn with it', () => {
  expect(element(icon('chevron-right')).classList.contains('turns')).toBe(true)
  expect(element(icon('chevron-down')).classList.contains('turns')).toBe(false)
})
