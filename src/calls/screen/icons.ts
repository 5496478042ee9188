import { html, type Markup } from '../../core/markup'
import { _mi, icon } from '../../core/ui/icons'

/** Also the mark beside the name of somebody who is muted. */
export const micOffLines = html`
  <path
    d="M12 19v3M15 9.34V5a3 3 0 0 0-5.68-1.33M16.95 16.95A7 7 0 0 1 5 12v-2M18.89 13.23A7 7 0 0 0 19 12v-2M2 2l20 20M9 9v3a3 3 0 0 0 5.12 2.12" />
`

const handset = _mi(html`
  <use href="#i-phone" fill="currentColor" />
`)

/** The call's own set. What only a call shows is drawn here, so that the first screen doesn't carry it. Drawings: Lucide, ISC licence. */
export const CI = {
  mic: icon('mic'),
  micOff: _mi(micOffLines),
  speaker: icon('volume-2'),
  cam: icon('video'),
  camOff: _mi(html`
    <path
      d="M10.66 6H14a2 2 0 0 1 2 2v2.5l5.248-3.062A.5.5 0 0 1 22 7.87v8.196M16 16a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2h2M2 2l20 20" />
  `),
  flip: icon('switch-camera'),
  end: handset,
  accept: handset,
  minimize: icon('chevron-down'),
  addUser: icon('user-round-plus'),
  earpiece: _mi(html`
    <path d="M6 8.5a6.5 6.5 0 1 1 13 0c0 6-6 6-6 10a3.5 3.5 0 1 1-7 0M15 8.5a2.5 2.5 0 0 0-5 0v1a2 2 0 1 1 0 4" />
  `),
  bt: _mi(html`
    <path d="m7 7 10 10-5 5V2l5 5L7 17" />
  `),
  headset: icon('headphones'),
  check: icon('check'),
} satisfies Record<string, Markup>
