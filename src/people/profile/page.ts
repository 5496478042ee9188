// The layer that a person's and a chat's page share. It covers the app; sheets, menus and viewers open above it.
import { $ } from '../../core/dom'
import { element, fill, html, type Markup } from '../../core/markup'
import { guardTap } from '../../core/ui/guard'
import { I } from '../../core/ui/icons'
import { holdFocus } from '../../core/ui/layer'
import { staleChip } from '../../core/ui/states'
import { closeProfileOverlay } from './close'
import './profile.css'

interface ProfileLayer extends HTMLElement {
  _again?: () => unknown
}

export interface ProfilePage {
  readonly layer: HTMLElement
  /** Whether the page was closed, or another one has taken its place. */
  readonly gone: boolean
  /** Fills one of its places. False when just that stands there already: drawn anew, pictures would blink. */
  draw(place: 'edit' | 'head' | 'info' | 'members' | 'end', content: Markup): boolean
  /** Says how old the copy on screen is; 0 for what the server has just said. */
  age(at: number): void
}

export interface PageContent {
  /** Whom it is about: asked for again while it is on screen, the page reads everything anew where it stands. */
  about: string
  title: string
  /** Nothing will stand beside it. */
  alone?: boolean
  /** What a tap on each button does, by the button's id. */
  taps: Record<string, (button: HTMLButtonElement) => unknown>
  again: () => unknown
}

/** Opens the page, or answers nothing when it is on screen already and only reads anew. */
export function profileOverlay({ about, title, alone, taps, again }: PageContent): ProfilePage | undefined {
  const shown = $<ProfileLayer>('.profile-screen')
  if (shown?.dataset.about === about) return void shown._again?.()
  closeProfileOverlay()
  const layer = element<ProfileLayer>(html`
    <div
      class="profile-screen${alone && ' pf-alone'}"
      data-about="${about}"
      role="dialog"
      aria-modal="true"
      aria-label="${title}"
      tabindex="-1">
      <header class="pf-bar">
        <button class="icon-button" id="pfBack" aria-label="بازگشت">${I.back}</button>
        <h1>${title}</h1>
        <span data-place="edit"></span>
      </header>
      <p class="pf-age"></p>
      <div class="pf-body">
        <div>
          <div data-place="head"></div>
          <div id="pfHighlights"></div>
          <div data-place="info"></div>
        </div>
        <div class="pf-main">
          <div class="pf-shared"></div>
          <div data-place="members"></div>
        </div>
        <div class="pf-end" data-place="end"></div>
      </div>
    </div>
  `)
  layer._again = again
  layer.onclick = ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button[id]')
    if (button?.id === 'pfBack') closeProfileOverlay()
    else if (button && taps[button.id]) void guardTap(button, () => taps[button.id]!(button))
  }
  document.body.append(layer)
  holdFocus(layer, layer)
  const drawn: Record<string, string> = {}
  return {
    layer,
    get gone() {
      return !layer.isConnected
    },
    draw(place, content) {
      if (drawn[place] === content.text) return false
      drawn[place] = content.text
      fill($(`[data-place="${place}"]`, layer)!, content)
      return true
    },
    age(at) {
      fill($('.pf-age', layer)!, staleChip(at))
    },
  }
}

/** One of the round buttons below a name. */
export function pfActionBtn(id: string, sign: Markup, label: string, kind = ''): Markup {
  return html`
    <button class="pf-action ${kind}" id="${id}">
      ${sign}
      <span class="one-line">${label}</span>
    </button>
  `
}

/** A fact: the value is what one reads, its kind stands below. */
export function factRow(value: Markup, kind: string, end?: Markup): Markup {
  return html`
    <div class="row">
      <span class="row-body">
        ${value}
        <span class="row-line">${kind}</span>
      </span>
      ${end}
    </div>
  `
}
