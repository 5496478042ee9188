// What stands open follows what colleagues and customers do, without a word and without getting into anybody's way.
import type { RealtimeLink } from '../../chats/types'
import { announce } from '../../core/announce'
import { $ } from '../../core/dom'
import { isField } from '../../core/frame/keyboard'
import { soon } from '../../core/soon'
import { S } from '../../core/state'
import { openSheet, type KitOverlay } from './state'

/** News come in bursts. */
const BURST_MS = 1000
/** On a thin line a long list takes its time. */
const BETWEEN_MS = 10_000
/** Whoever has typed nothing for so long isn't typing. */
const TYPING_MS = 30_000

let typedAt = -Infinity
let readAt = -Infinity

/** Nobody is typing in it, tapping, choosing words, or answering a question about what it shows. */
const isIdle = (overlay: KitOverlay): boolean =>
  !overlay._opening &&
  !$('.ui-confirm, #lightbox, #ctxOverlay') &&
  !$('.is-busy, .adm-gone, :active', overlay) &&
  !(isField(document.activeElement) && performance.now() - typedAt < TYPING_MS) &&
  !getSelection()?.toString()

function lookSoon(): void {
  soon(look, Math.max(BURST_MS, readAt + BETWEEN_MS - performance.now()))
}

/** What happens meanwhile may be missing in what comes. */
const isLoading = (overlay: KitOverlay | null): boolean => !!overlay && !!$('.adm-skel', overlay)

async function look(): Promise<void> {
  const overlay = openSheet()
  if (isLoading(overlay)) return lookSoon()
  // Coming back to a hidden page reads it.
  if (document.hidden || !overlay?._follows) return
  const idle = (): boolean => isIdle(overlay)
  if (idle()) {
    readAt = performance.now()
    await overlay._renew?.(idle)
  }
  if (openSheet() === overlay && !idle()) lookSoon()
}

/** `news` are good to know and change no list; `user_id` is whom it is about. */
function heard({ user_id, news }: { user_id?: number; news?: boolean } = {}): void {
  const overlay = openSheet()
  const follows = overlay?._follows
  if (isLoading(overlay) || (follows === true ? !news : follows && follows === (user_id ?? follows))) lookSoon()
}

function listen(link: RealtimeLink): void {
  // What came in between was missed.
  link.on('connect', () => heard())
  link.on('admin:alert', heard)
  link.on('admin:deed', heard)
}

/** Wired once a page. */
export function followNews(): void {
  if (S.socket) listen(S.socket)
  announce({ onLink: listen })
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) heard()
  })
  for (const kind of ['input', 'focusin'])
    addEventListener(
      kind,
      () => {
        typedAt = performance.now()
      },
      true,
    )
}
