// Badges of outside VPN apps, drawn without a network.
import { html, type Markup } from '../../core/markup'

type Glyph = keyof typeof APP_GLYPH

/** White drawings in a box of 24. */
const APP_GLYPH = {
  plane: html`
    <path d="M3 11 21 3l-6 18-4-7z" />
    <path d="m11 14 10-11-13 9z" opacity=".55" />
  `,
  play: html`
    <path d="M7 4.500v15a1 1 0 0 0 1.5.900l12-7.500a1 1 0 0 0 0-1.800l-12-7.500A1 1 0 0 0 7 4.500z" />
  `,
  shield: html`
    <path d="M12 2 4 5v6c0 5 3.4 9 8 11 4.6-2 8-6 8-11V5z" />
    <path d="m8.5 12 2.5 2.5 4.5-5" fill="none" stroke="#2f7cf6" stroke-width="2.2" />
  `,
  cat: html`
    <path d="M4 3l5 4h6l5-4v11a8 7 0 0 1-16 0z" />
    <circle cx="9" cy="13" r="1.5" fill="#ff6fa8" />
    <circle cx="15" cy="13" r="1.5" fill="#ff6fa8" />
  `,
  rocket: html`
    <path d="M12 2c4 3 5 8 4 13H8C7 10 8 5 12 2z" />
    <circle cx="12" cy="9" r="2" fill="#29324a" />
    <path d="M10 17h4l-2 5z" opacity=".6" />
  `,
  cube: html`
    <path d="m12 2 9 5v10l-9 5-9-5V7z" />
    <path d="M12 12v10l9-5V7z" fill="#0003" />
  `,
  waves: html`
    <path
      d="M3 7c3-3 6 3 9 0s6 3 9 0M3 12c3-3 6 3 9 0s6 3 9 0M3 17c3-3 6 3 9 0s6 3 9 0"
      fill="none"
      stroke="#fff"
      stroke-width="2.2"
      stroke-linecap="round" />
  `,
  fox: html`
    <path d="m3 3 6 4h6l6-4-2 11-7 7-7-7z" />
    <g fill="#f57c1f">
      <circle cx="9" cy="12" r="1.4" />
      <circle cx="15" cy="12" r="1.4" />
      <circle cx="12" cy="17" r="1.4" />
    </g>
  `,
  net: html`
    <path d="M12 5 5 18h14z" fill="none" stroke="#fff" stroke-width="1.8" />
    <circle cx="12" cy="5" r="3" />
    <circle cx="5" cy="18" r="3" />
    <circle cx="19" cy="18" r="3" />
  `,
  bolt: html`
    <path d="M13 2 4 14h7l-1 8 10-13h-7z" />
  `,
}

/** The order decides between half matches. */
const APP_ICONS: Record<string, readonly [from: string, to: string, glyph: Glyph]> = {
  v2rayng: ['#4a5b78', '#26324a', 'plane'],
  v2ray: ['#4a5b78', '#26324a', 'plane'],
  v2box: ['#2fa4ff', '#0a62d0', 'plane'],
  v2rayn: ['#4a5b78', '#26324a', 'plane'],
  happ: ['#2bd3a6', '#0a8f7a', 'play'],
  husi: ['#8a7bff', '#5a41d8', 'play'],
  streisand: ['#ff7aa2', '#c93a78', 'waves'],
  nekobox: ['#ffb0cf', '#e0568f', 'cat'],
  nekoray: ['#ffb0cf', '#e0568f', 'cat'],
  nekobox4android: ['#ffb0cf', '#e0568f', 'cat'],
  hiddify: ['#5aa2ff', '#2453d8', 'shield'],
  netmod: ['#33c3d8', '#0f7f9c', 'net'],
  netmodsyna: ['#33c3d8', '#0f7f9c', 'net'],
  shadowrocket: ['#5a6bff', '#2b2f8f', 'rocket'],
  singbox: ['#5f6b7a', '#2e3642', 'cube'],
  sfa: ['#5f6b7a', '#2e3642', 'cube'],
  sfi: ['#5f6b7a', '#2e3642', 'cube'],
  sing: ['#5f6b7a', '#2e3642', 'cube'],
  foxray: ['#ffa34d', '#e2651b', 'fox'],
  clash: ['#4f8cff', '#1d49b8', 'bolt'],
  clashmeta: ['#4f8cff', '#1d49b8', 'bolt'],
  karing: ['#ffc04d', '#e08a12', 'bolt'],
  throne: ['#b07aff', '#6f35d6', 'bolt'],
}

export function normApp(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]/g, '')
}

export function appBadge(name: string): Markup | null {
  const key = normApp(name)
  const row = Object.hasOwn(APP_ICONS, key)
    ? key
    : key && Object.keys(APP_ICONS).find(known => key.includes(known) || known.includes(key))
  if (!row) return null
  const [from, to, glyph] = APP_ICONS[row]!
  return html`
    <svg class="app-badge" viewBox="0 0 40 40" width="40" height="40" aria-hidden="true">
      <defs>
        <linearGradient id="ag${key}" x1="0" y1="0" x2="1" y2="1">
          <stop stop-color="${from}" />
          <stop offset="1" stop-color="${to}" />
        </linearGradient>
      </defs>
      <rect width="40" height="40" rx="11" fill="url(#ag${key})" />
      <g transform="translate(8 8)" fill="#fff">${APP_GLYPH[glyph]}</g>
    </svg>
  `
}
