import { html, type Markup } from '../core/markup'
import { _mi, I, icon, MI } from '../core/ui/icons'

/** The stories' own set. What only they show is drawn here, so that the first screen doesn't carry it. Drawings: Lucide, ISC licence. */
export const SV_IC = {
  close: I.x,
  sticker: icon('sticker'),
  undo: icon('undo-2'),
  bin: I.trash,
  pen: I.edit,
  fit: _mi(html`
    <path d="M8 3H5a2 2 0 0 0-2 2v3M21 8V5a2 2 0 0 0-2-2h-3M3 16v3a2 2 0 0 0 2 2h3M16 21h3a2 2 0 0 0 2-2v-3" />
  `),
  link: icon('link'),
  star: _mi(html`
    <use href="#i-star" fill="currentColor" />
  `),
  sound: icon('volume-2'),
  mute: icon('volume-x'),
  more: I.dots,
  send: I.send,
  check: I.check,
  lock: I.lock,
  plus: I.plus,
  save: I.dl,
  up: MI.up,
  down: MI.down,
  heart: _mi(html`
    <path
      d="M2 9.5a5.5 5.5 0 0 1 9.591-3.676.56.56 0 0 0 .818 0A5.49 5.49 0 0 1 22 9.5c0 2.29-1.5 4-3 5.5l-5.492 5.313a2 2 0 0 1-3 .019L5 15c-1.5-1.5-3-3.2-3-5.5" />
  `),
  alC: _mi(html`
    <path d="M4 6h16M7 10h10M4 14h16M7 18h10" />
  `),
  alR: _mi(html`
    <path d="M4 6h16M10 10h10M4 14h16M10 18h10" />
  `),
  alL: _mi(html`
    <path d="M4 6h16M4 10h10M4 14h16M4 18h10" />
  `),
} satisfies Record<string, Markup>
