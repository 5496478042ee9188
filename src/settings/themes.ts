// The app's look: two attributes of the page's root, from which the style sheet takes every colour.
import { app } from '../core/app'
import { deviceMemory } from '../core/device'
import { $ } from '../core/dom'
import { once } from '../core/once'
import { S } from '../core/state'
import { toast } from '../core/ui/toast'

export interface Theme {
  label: string
  base: 'light' | 'dark' | 'system'
  icon: string
}

/** In the order of every picker. */
export const THEMES: Readonly<Record<string, Theme>> = {
  day: { label: 'روشن کلاسیک', base: 'light', icon: '☀️' },
  night: { label: 'میدنایت آرورا', base: 'dark', icon: '🌌' },
  carbon: { label: 'کربن (OLED)', base: 'dark', icon: '🖤' },
  sunset: { label: 'غروب', base: 'dark', icon: '🌅' },
  nightblue: { label: 'شب آبی', base: 'dark', icon: '🌃' },
  emerald: { label: 'زمرد', base: 'dark', icon: '🟢' },
  amethyst: { label: 'یاقوت بنفش', base: 'dark', icon: '🔮' },
  skyblue: { label: 'آبی آسمانی', base: 'light', icon: '🩵' },
  ocean: { label: 'اقیانوس', base: 'light', icon: '🌊' },
  rose: { label: 'رز', base: 'light', icon: '🌸' },
  peach: { label: 'هلویی', base: 'light', icon: '🍑' },
  mintlight: { label: 'نعنایی', base: 'light', icon: '🌿' },
  sand: { label: 'شنیِ گرم', base: 'light', icon: '🏜' },
  system: { label: 'هماهنگ با سیستم', base: 'system', icon: '🖥' },
}

/** Background and accent of the small cards in the settings tab. */
export const THEME_PREVIEW: Readonly<Record<string, readonly [ground: string, accent: string]>> = {
  day: ['#ffffff', '#3390ec'],
  night: ['#212a36', '#7C5CFF'],
  carbon: ['#000000', '#22D3EE'],
  sunset: ['#1b1410', '#FF8A5B'],
  nightblue: ['#0e1621', '#4DA6FF'],
  emerald: ['#121b18', '#57C99A'],
  amethyst: ['#19151f', '#C49BF5'],
  skyblue: ['#EEF6FF', '#3E96EA'],
  ocean: ['#eef6fb', '#0E7C9E'],
  rose: ['#fbf1f4', '#e0457b'],
  peach: ['#FFF6F1', '#F0926B'],
  mintlight: ['#F1F9F6', '#3FB89A'],
  sand: ['#F3ECE0', '#2D68E0'],
}

/** Names that older builds stored. */
const FORMER: Record<string, string> = { light: 'day', dark: 'night' }

/** The theme in force on this device: the user's own pick, else the admin's default. */
export function curTheme(): string {
  const stored = deviceMemory.get('theme') || deviceMemory.get('theme_default') || 'sand'
  const name = Object.hasOwn(FORMER, stored) ? FORMER[stored]! : stored
  return Object.hasOwn(THEMES, name) ? name : 'sand'
}

export function applyTheme(): void {
  const system = matchMedia('(prefers-color-scheme: dark)')
  const name = curTheme()
  const { base } = THEMES[name]!
  const shade = base === 'system' ? (system.matches ? 'dark' : 'light') : base
  document.documentElement.dataset.theme = shade
  document.documentElement.dataset.themeName = name
  // For the next start's first words.
  deviceMemory.set('look', `${shade} ${name}`)
  once('system-theme', () =>
    system.addEventListener('change', () => {
      if (curTheme() === 'system') applyTheme()
    }),
  )
}

/** Makes a theme the user's own pick. */
export function setTheme(name: string): void {
  if (!Object.hasOwn(THEMES, name)) return
  deviceMemory.set('theme', name)
  applyTheme()
  const view = $('#mainView')
  if (S.tab === 'chats' && view) app.renderChatsTab(view)
}

/** The quick flip of the header buttons. */
export function toggleTheme(): void {
  const toLight = document.documentElement.dataset.theme === 'dark'
  setTheme(toLight ? 'day' : 'night')
  toast(toLight ? 'تم: روشن ☀️' : 'تم: تاریک 🌙')
}
