// The frame over a photo that is being cut: a finger moves it or pulls its corners.
import { $ } from '../../core/dom'
import { element, html } from '../../core/markup'
import { dragBox, type Grip } from './crop-box'
import { middleOf, WHOLE, type Box } from './image-work'

export interface CropFrame {
  readonly box: Box
  /** Takes the largest part in the middle with this width by height; 0 for the whole picture. */
  fit(aspect: number): void
  show(on: boolean): void
}

const CORNERS = ['tl', 'tr', 'bl', 'br']

/** Lays the frame over the picture; `holder` has exactly its size. */
export function cropFrame(holder: HTMLElement): CropFrame {
  const frame = element(html`
    <div class="crop" hidden>
      ${CORNERS.map(
        corner => html`
          <i data-corner="${corner}"></i>
        `,
      )}
    </div>
  `)
  const picture = $<HTMLImageElement>('img', holder)!
  holder.append(frame)
  let box = WHOLE
  let aspect = 0

  const paint = (): void => {
    Object.assign(frame.style, {
      left: `${box.x * 100}%`,
      top: `${box.y * 100}%`,
      width: `${box.w * 100}%`,
      height: `${box.h * 100}%`,
    })
  }
  frame.onpointerdown = ({ target, pointerId, clientX, clientY }) => {
    const corner = (target as HTMLElement).dataset.corner ?? ''
    const grip: Grip = { corner: !!corner, top: corner.startsWith('t'), left: corner.endsWith('l') }
    const from = box
    const { width, height } = holder.getBoundingClientRect()
    frame.setPointerCapture(pointerId)
    frame.onpointermove = event => {
      box = dragBox(
        from,
        grip,
        (event.clientX - clientX) / width,
        (event.clientY - clientY) / height,
        (aspect * height) / width,
      )
      paint()
    }
    frame.onpointerup = frame.onpointercancel = () => {
      frame.onpointermove = null
    }
  }
  return {
    get box() {
      return box
    },
    fit(wanted) {
      aspect = wanted
      box = middleOf(aspect, picture.naturalWidth / picture.naturalHeight)
      paint()
    },
    show(on) {
      frame.hidden = !on
    },
  }
}
