import { $$ } from '../dom'

/** What fills the screen lies above every element. An iPhone's films do so in a way of their own. */
export function leaveFullScreen(): void {
  if (document.fullscreenElement)
    void document.exitFullscreen().catch(() => {
      /* it has ended by itself */
    })
  for (const film of $$<HTMLVideoElement & { webkitExitFullscreen?(): void }>('video')) film.webkitExitFullscreen?.()
}
