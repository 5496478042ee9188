// The one background of all chats: a preset or an own photo, kept with the account.
import { $ } from '../../core/dom'
import { srv } from '../../core/net/origins'
import { safeMedia } from '../../core/safe'
import { S } from '../../core/state'

declare module '../../core/state' {
  interface User {
    /** A preset's key or an upload's path; none leaves the theme's own background. */
    wallpaper?: string | null
  }
}

const slope = (from: string, to: string): string => `linear-gradient(160deg, ${from}, ${to})`
const doodles = (from: string, to: string): string => `url(/wallpapers/doodle.svg) center / 280px, ${slope(from, to)}`
const dots = (colour: string): string =>
  `radial-gradient(circle, rgb(${colour}) 1.6px, transparent 1.6px) 0 0 / 22px 22px`
const lines = (angle: number): string =>
  `linear-gradient(${angle}deg, rgb(124 108 240 / .09) 1px, transparent 1px) 0 0 / 26px 26px`
const glow = (place: string, colour: string, end: number): string =>
  `radial-gradient(circle at ${place}, rgb(${colour}), transparent ${end}%)`

/** In the order in which they are offered. */
export const WALLPAPERS: Record<string, string> = {
  'preset:classic': slope('#d4e4f5', '#e8f0e8'),
  'preset:sunset': slope('#f8d8c0', '#f0c0d8'),
  'preset:ocean': slope('#c0e0f0', '#c8f0e0'),
  'preset:violet': slope('#e0d8f8', '#f0d8e8'),
  'preset:mint': slope('#c9f0e0', '#e8f5d8'),
  'preset:night': slope('#1a2433', '#243044'),
  'preset:nightblue': slope('#0e1621', '#16222e'),
  'preset:plum': slope('#2a1c3a', '#3a2440'),
  'preset:doodle': doodles('#2b5278', '#1c3a52'),
  'preset:doodlelight': doodles('#6ea9e0', '#8fc0e8'),
  'preset:doodlelav': doodles('#8b7cf0', '#6fa8e5'),
  'preset:doodlemint': doodles('#3fb89a', '#69d0cb'),
  'preset:dotslav': `${dots('124 108 240 / .18')}, ${slope('#f0eefb', '#eaf0fb')}`,
  'preset:dotsdark': `${dots('165 147 245 / .2')}, ${slope('#1b1f2b', '#20242f')}`,
  'preset:grid': `${lines(180)}, ${lines(90)}, #f4f5fc`,
  'preset:auroradark': `${glow('18% 28%', '165 147 245 / .22', 42)}, ${glow('82% 72%', '132 219 208 / .18', 42)}, #171a23`,
  'preset:peachsoft': `${glow('22% 25%', '246 184 154 / .3', 45)}, ${glow('80% 78%', '255 200 170 / .24', 45)}, #fff6f1`,
}

/** As a style's background; empty for none, and for a preset that this build doesn't know. */
function wallpaperStyle(wallpaper: string | null | undefined): string {
  if (!wallpaper) return ''
  if (wallpaper.startsWith('preset:')) return Object.hasOwn(WALLPAPERS, wallpaper) ? WALLPAPERS[wallpaper]! : ''
  const photo = safeMedia(wallpaper)
  return photo ? `url(${JSON.stringify(srv(photo))}) center / cover no-repeat` : ''
}

/** Lays the wallpaper behind the messages, which scroll over it. */
export function applyWallpaper(): void {
  const thread = $('#messages')
  if (thread) thread.style.background = wallpaperStyle(S.me?.wallpaper)
}
