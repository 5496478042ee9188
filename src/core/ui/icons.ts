import { html, type Markup } from '../markup'
import './icons.css'

/** Drawings that point where the reading goes: they turn round with the page's direction. */
const FOLLOWS_READING = new Set([
  'arrow-left',
  'arrow-right',
  'chevron-left',
  'chevron-right',
  'undo-2',
  'log-out',
  'log-in',
  'send-horizontal',
])

/**
 * A line drawing in the colour of the text around it, by its lucide name. The place gives the size.
 * A name new to the app joins the sprite when `scripts/icon-sprite.ts` has run.
 */
export function icon(name: string): Markup {
  return html`
    <svg class="icon${FOLLOWS_READING.has(name) && ' turns'}" aria-hidden="true"><use href="#i-${name}" /></svg>
  `
}

function solid(name: string): Markup {
  return html`
    <svg class="icon${FOLLOWS_READING.has(name) && ' turns'}" aria-hidden="true">
      <use href="#i-${name}" fill="currentColor" />
    </svg>
  `
}

/** One line icon around a drawing of its own, in a box of 24 units. */
export function _mi(drawing: Markup): Markup {
  return html`
    <svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${drawing}</svg>
  `
}

/** The small marks beside times have boxes and weights of their own. */
function glyph(width: number, height: number, weight: number, drawing: Markup): Markup {
  return html`
    <svg class="icon glyph" viewBox="0 0 ${width} ${height}" aria-hidden="true">
      <g stroke-width="${weight}">${drawing}</g>
    </svg>
  `
}

/** The general set. */
export const I = {
  chats: icon('messages-square'),
  users: icon('users-round'),
  profile: icon('user-round'),
  admin: icon('shield-check'),
  back: icon('arrow-left'),
  send: solid('send-horizontal'),
  mic: icon('mic'),
  clip: icon('paperclip'),
  smile: icon('smile'),
  search: icon('search'),
  down: icon('chevron-down'),
  play: solid('play'),
  pause: solid('pause'),
  file: icon('file'),
  x: icon('x'),
  reply: icon('reply'),
  edit: icon('pencil'),
  dl: icon('download'),
  retry: icon('rotate-cw'),
  eye: icon('eye'),
  eyeOff: icon('eye-off'),
  share: icon('share-2'),
  compose: icon('square-pen'),
  home: icon('house'),
  cart: icon('shopping-cart'),
  config: icon('shield-check'),
  wallet: icon('wallet'),
  lock: icon('lock'),
  reseller: icon('users-round'),
  support: icon('message-square-text'),
  bolt: solid('zap'),
  plus: icon('plus'),
  gift: icon('gift'),
  refresh: icon('refresh-cw'),
  renew: icon('refresh-cw'),
  chevron: icon('chevron-down'),
  chev: icon('chevron-right'),
  spark: icon('sparkles'),
  moon: icon('moon'),
  sun: icon('sun'),
  copy: icon('copy'),
  check: icon('check'),
  plug: icon('plug'),
  shield: icon('shield-check'),
  qr: icon('qr-code'),
  phone: icon('phone'),
  video: icon('video'),
  bell: icon('bell'),
  belloff: icon('bell-off'),
  dots: solid('ellipsis'),
  trash: icon('trash-2'),
  block: icon('ban'),
  msg: icon('message-square'),
  tick: glyph(
    16,
    12,
    1.7,
    html`
      <path d="M2 6.6 5.4 10 14 1.6" />
    `,
  ),
  ticks: glyph(
    20,
    12,
    1.7,
    html`
      <path d="M1.5 6.6 4.9 10l8.6-8.4M9.7 9.5l.5.5 8.4-8.4" />
    `,
  ),
  clock: glyph(
    16,
    16,
    1.6,
    html`
      <circle cx="8" cy="8" r="6.4" />
      <path class="ck-m" d="M8 8V4.3" />
      <path class="ck-h" d="M8 8h2.5" />
    `,
  ),
  alert: glyph(
    16,
    16,
    1.7,
    html`
      <circle cx="8" cy="8" r="6.4" />
      <path d="M8 4.8v3.7M8 11.2v.01" />
    `,
  ),
  callOut: glyph(
    16,
    16,
    1.8,
    html`
      <path d="M4.5 11.5l7-7M5.5 4.5h6v6" />
    `,
  ),
  callIn: glyph(
    16,
    16,
    1.8,
    html`
      <path d="M11.5 4.5l-7 7M10.5 11.5h-6v-6" />
    `,
  ),
}

/** The menu set: in front of every row of every menu. */
export const MI = {
  archive: icon('archive'),
  unarchive: icon('archive-restore'),
  markread: icon('check-check'),
  markunread: _mi(html`
    <use href="#i-message-circle" />
    <circle cx="12" cy="12" r="2.5" fill="currentColor" stroke="none" />
  `),
  retry: icon('rotate-cw'),
  cancel: icon('circle-x'),
  hourglass: icon('hourglass'),
  verify: icon('shield-check'),
  reply: icon('reply'),
  forward: icon('forward'),
  copy: icon('copy'),
  edit: icon('pencil'),
  pin: icon('pin'),
  unpin: icon('pin-off'),
  select: icon('circle-check'),
  star: icon('star'),
  report: icon('flag'),
  trash: icon('trash-2'),
  fire: icon('flame'),
  video: icon('video'),
  search: icon('search'),
  mute: icon('bell-off'),
  bell: icon('bell'),
  wallpaper: icon('image'),
  clear: icon('eraser'),
  block: icon('ban'),
  leave: icon('log-out'),
  lock: icon('lock'),
  timer: icon('timer'),
  shield: icon('shield-check'),
  saved: icon('bookmark'),
  chat: icon('message-circle'),
  up: icon('chevron-up'),
  down: icon('chevron-down'),
  more: solid('ellipsis-vertical'),
}

/** The list-row set: settings, profiles, wallet, shop and the admin's tiles. */
export const SET_IC = {
  textsize: icon('a-large-small'),
  pencil: icon('pencil'),
  key: icon('key-round'),
  privacy: icon('eye'),
  ban: icon('ban'),
  lock: icon('lock'),
  globe: icon('globe'),
  bell: icon('bell'),
  speaker: icon('volume-2'),
  image: icon('image'),
  star: icon('star'),
  support: icon('headphones'),
  book: icon('book-open'),
  bulb: icon('lightbulb'),
  logout: icon('log-out'),
  device: icon('tablet'),
  gift: icon('gift'),
  cam: icon('camera'),
  palette: icon('sun'),
  chev: icon('chevron-right'),
  check: _mi(html`
    <use href="#i-check" stroke-width="3" />
  `),
  gear: icon('settings'),
  inbox: icon('inbox'),
  chart: icon('chart-no-axes-column'),
  chatb: icon('message-circle'),
  trash: icon('trash-2'),
  card: icon('credit-card'),
  receipt: icon('receipt-text'),
  ticket: icon('ticket'),
  undo: icon('undo-2'),
  box: icon('package'),
  server: icon('server'),
  mega: icon('megaphone'),
  flag: icon('flag'),
  sticker: icon('sticker'),
  history: icon('history'),
  users: icon('users-round'),
  backup: icon('database'),
  wrench: icon('wrench'),
  reseller: icon('layers'),
  maint: _mi(html`
    <use href="#i-wrench" transform="matrix(-1 0 0 1 24 0)" />
  `),
  warn: icon('triangle-alert'),
  house: icon('house'),
  starf: solid('star'),
  phone: icon('smartphone'),
}

/** The drawing under a key that came as data, from the first table that has it; none when no table does. */
export function iconOf(key: string, ...tables: Record<string, Markup>[]): Markup | undefined {
  return tables.find(table => Object.hasOwn(table, key))?.[key]
}
