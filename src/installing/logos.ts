// The marks of the systems that the app runs on.
import type { Platform } from './platform'
import { html, type Markup } from '../core/markup'
import { icon } from '../core/ui/icons'

const APPLE =
  'M12.2 7.2c-.4-2.600 1.300-4.800 3.700-5.200.3 2.500-1.500 4.900-3.700 5.200zM19.600 17.300c-.9 2-2.200 4.400-3.900 4.400-1.300 0-1.800-.8-3.500-.8s-2.300.8-3.500.8C6.400 21.700 4 16.700 4 13.300c0-3.500 2.200-5.500 4.500-5.500 1.500 0 2.700.9 3.700.9.9 0 2.300-1 4-1 1.300 0 2.600.7 3.400 1.900-3 1.700-2.600 6.200 0 7.700z'
const DRAWINGS: Record<Platform, string> = {
  android:
    'M2.5 18.5a9.5 9.5 0 0 1 5-8.2L5.9 7.5a.6.6 0 0 1 1-.6l1.7 2.9a9.8 9.8 0 0 1 6.8 0l1.7-2.9a.6.6 0 0 1 1 .6l-1.6 2.8a9.5 9.5 0 0 1 5 8.2zM8 15.6a1 1 0 1 0 0-2 1 1 0 0 0 0 2zm8 0a1 1 0 1 0 0-2 1 1 0 0 0 0 2z',
  ios: APPLE,
  'ios-other': APPLE,
  mac: APPLE,
  windows:
    'M3 5.300l8-1.100v7.300H3zM12.200 4l8.800-1.200v8.700h-8.800zM3 12.600h8v7.300l-8-1.100zM12.200 12.600H21v8.700L12.200 20z',
}

export function logo(platform: Platform): Markup {
  return html`
    <svg class="logo" viewBox="0 0 24 24" aria-hidden="true"><path d="${DRAWINGS[platform]}" /></svg>
  `
}

export const GATE_SHARE = icon('share')
export const GATE_ADDHOME = icon('square-plus')
