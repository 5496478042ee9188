// The screen over the app on which a round video note is recorded and looked at.
import { $ } from '../../core/dom'
import { fmtDur } from '../../core/format'
import { element, html, nodes } from '../../core/markup'
import { icon, I } from '../../core/ui/icons'
import { holdFocus } from '../../core/ui/layer'
import type { Slide } from './recording-rules'
import './recordings.css'

/** The length of the ring around the picture. */
const RING = 301.6
const LEAVING_MS = 220

const SAY = {
  opening: 'آماده‌سازیِ دوربین…',
  held: 'رها کنید تا ارسال شود',
  locked: 'حداکثر ۱ دقیقه · برای پایان و ارسال، «ارسال» را بزنید',
  soon: '۱۰ ثانیهٔ دیگر ضبط تمام می‌شود',
  limit: 'به سقفِ ۱ دقیقه رسید — ببینید، بعد بفرستید یا حذف کنید',
  stopped: 'ببینید، بعد بفرستید یا حذف کنید',
  cancel: 'لغو',
  send: 'ارسال',
  discard: 'حذف',
}

export interface VideoActions {
  cancel(): void
  send(): void
  switchCamera(): void
}

export class VideoScreen {
  readonly root = element(html`
    <div class="video-rec" role="dialog" aria-modal="true" aria-label="ضبط پیام ویدیویی" tabindex="-1">
      <button class="icon-button vr-switch" data-switch aria-label="چرخاندنِ دوربین" hidden>
        ${icon('switch-camera')}
      </button>
      <p class="vr-time">
        <i class="rec-dot"></i>
        <span role="timer">${fmtDur(0)}</span>
      </p>
      <div class="vr-stage">
        <video class="vr-live mirrored" muted playsinline></video>
        <video class="vr-clip" loop playsinline hidden></video>
        <svg viewBox="0 0 100 100" aria-hidden="true">
          <circle cx="50" cy="50" r="48" />
          <circle class="vr-ring" cx="50" cy="50" r="48" stroke-dasharray="${RING}" stroke-dashoffset="${RING}" />
        </svg>
        <span class="vr-play" hidden>${I.play}</span>
      </div>
      <p class="vr-hint" aria-live="polite">${SAY.opening}</p>
      <div class="vr-actions">
        <button data-cancel aria-label="${SAY.cancel}">
          <span>${I.x}</span>
          ${SAY.cancel}
        </button>
        <button data-send aria-label="${SAY.send}" disabled>
          <span>${I.send}</span>
          ${SAY.send}
        </button>
      </div>
      <p class="vr-slides" aria-hidden="true">
        <span>${I.back}برای لغو بکشید</span>
        <span>${icon('lock')}برای قفل، بالا بکشید</span>
      </p>
    </div>
  `)
  readonly live = $<HTMLVideoElement>('.vr-live', this.root)!
  private readonly clip = $<HTMLVideoElement>('.vr-clip', this.root)!
  private readonly stage = $('.vr-stage', this.root)!

  constructor(actions: VideoActions, held: boolean) {
    this.live.muted = true
    this.root.classList.toggle('held', held)
    // The keyboard makes room for the picture; a key that opened the recorder gets the focus back.
    if (document.activeElement?.matches('textarea, input')) (document.activeElement as HTMLElement).blur()
    document.body.append(this.root)
    holdFocus(this.root, this.root)
    this.root.onclick = ({ target }) => {
      const { dataset } = (target as Element).closest('button') ?? {}
      if (!dataset) return
      if ('cancel' in dataset) actions.cancel()
      else if ('send' in dataset) actions.send()
      else if ('switch' in dataset) actions.switchCamera()
    }
  }

  hint(which: 'held' | 'locked' | 'soon' | 'limit' | 'stopped'): void {
    $('.vr-hint', this.root)!.textContent = SAY[which]
  }

  time(seconds: number): void {
    $('[role="timer"]', this.root)!.textContent = fmtDur(Math.floor(seconds))
  }

  /** How much of the ring is drawn, 0 to 1. */
  ring(part: number): void {
    $<SVGElement>('.vr-ring', this.root)!.style.strokeDashoffset = String(RING * (1 - Math.min(1, part)))
  }

  warn(on: boolean): void {
    this.root.classList.toggle('ending', on)
  }

  recording(): void {
    this.root.classList.add('running')
    $<HTMLButtonElement>('[data-send]', this.root)!.disabled = false
  }

  slide({ cancel, lock }: Slide): void {
    this.root.style.setProperty('--cancel', String(cancel))
    this.root.style.setProperty('--lock', String(lock))
  }

  lock(): void {
    this.root.classList.remove('held')
  }

  switcher({
    shown = true,
    busy = false,
    mirrored = true,
  }: {
    shown?: boolean
    busy?: boolean
    mirrored?: boolean
  }): void {
    const button = $<HTMLButtonElement>('[data-switch]', this.root)!
    button.hidden = !shown
    button.disabled = busy
    this.live.classList.toggle('mirrored', mirrored)
  }

  /** The clip, to be looked at before it goes. */
  preview(url: string, seconds: number, why: 'limit' | 'stopped'): void {
    const { clip, stage } = this
    const playSign = $('.vr-play', stage)!
    this.root.classList.remove('running')
    this.lock()
    this.warn(false)
    this.hint(why)
    this.time(seconds)
    this.ring(0)
    this.switcher({ shown: false })
    this.live.hidden = true
    clip.hidden = playSign.hidden = false
    clip.src = url
    clip.onplay = clip.onpause = () => {
      playSign.hidden = !clip.paused
    }
    clip.ontimeupdate = () => {
      if (!clip.paused) this.ring(clip.currentTime / seconds)
    }
    Object.assign(stage, { role: 'button', tabIndex: 0, ariaLabel: 'پخش یا توقف' })
    const toggle = (): void => {
      if (clip.paused)
        clip.play().catch(() => {
          /* the sign still offers it */
        })
      else clip.pause()
    }
    stage.onclick = toggle
    stage.onkeydown = event => {
      if (event.key !== 'Enter' && event.key !== ' ') return
      event.preventDefault()
      toggle()
    }
    const discard = $('[data-cancel]', this.root)!
    discard.replaceChildren(
      nodes(html`
        <span>${I.trash}</span>
        ${SAY.discard}
      `),
    )
    discard.setAttribute('aria-label', SAY.discard)
  }

  pause(): void {
    this.clip.pause()
  }

  close(): void {
    this.clip.pause()
    this.clip.removeAttribute('src')
    this.root.classList.add('leaving')
    setTimeout(() => this.root.remove(), LEAVING_MS)
  }
}
