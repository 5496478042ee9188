import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { tellFailure } from '../../core/failures'
import { faNum } from '../../core/format'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { changeMe } from '../../core/net/copies'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { SET_IC } from '../../core/ui/icons'
import { needPicture } from '../../core/ui/need-picture'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { applyWallpaper, WALLPAPERS } from './wallpapers'
import '../../core/ui/sheet-parts.css'
import './wallpaper.css'

const UPLOAD_MS = 120_000

export function wallpaperSheet(): void {
  const current = S.me?.wallpaper ?? ''
  const tiles = Object.entries(WALLPAPERS).map(
    ([key, picture], at) => html`
      <button
        class="wall"
        data-wall="${key}"
        aria-pressed="${String(key === current)}"
        aria-label="پس‌زمینهٔ ${faNum(at + 1)}"
        style="background: ${picture}">
        <i></i>
        <i></i>
      </button>
    `,
  )
  sheet(
    html`
      <h2>پس‌زمینه چت</h2>
      <div class="walls">
        <button class="wall" data-wall="" aria-pressed="${String(!current)}">
          <i></i>
          <i></i>
          <span>پیش‌فرض</span>
        </button>
        ${tiles}
      </div>
      <div class="stay"><button class="button wide" data-photo>${SET_IC.image}انتخاب عکس دلخواه</button></div>
    `,
    panel => {
      let busy = false
      const once = async (work: () => Promise<void>): Promise<void> => {
        if (busy) return
        busy = true
        try {
          await work()
        } finally {
          busy = false
        }
      }
      const save = async (wallpaper: string): Promise<void> => {
        await keep(wallpaper || null)
        if (panel.isConnected) closeSheet()
        toast('پس‌زمینه ذخیره شد')
      }
      const mark = (key: string): void => {
        for (const tile of $$('.wall', panel)) tile.setAttribute('aria-pressed', String(tile.dataset.wall === key))
      }

      $('.walls', panel)!.onclick = ({ target }) => {
        const key = (target as Element).closest<HTMLElement>('.wall')?.dataset.wall
        if (key === undefined) return
        void once(async () => {
          mark(key)
          try {
            await save(key)
          } catch (failure) {
            mark(current)
            tellFailure(failure)
          }
        })
      }
      const button = $<HTMLButtonElement>('[data-photo]', panel)!
      button.onclick = () =>
        app.pickFile(
          'image/*',
          photo =>
            void once(() =>
              busyButton(button, 'در حال آپلود…', async () => {
                try {
                  await needPicture(photo)
                  const body = new FormData()
                  body.append('file', await app.downscaleImage(photo))
                  const { file_path } = await api<{ file_path: string }>('/upload', {
                    method: 'POST',
                    body,
                    timeout: UPLOAD_MS,
                  })
                  await save(file_path)
                } catch (failure) {
                  tellFailure(failure, 'آپلود نشد — دوباره تلاش کن')
                }
              }),
            ),
        )
    },
  )
}

/** With the account, and in the copy from which the app opens without a network. */
async function keep(chosen: string | null): Promise<void> {
  await api('/me/wallpaper', { method: 'PATCH', body: { wallpaper: chosen } })
  // Without an own one the service's counts, as the next start will have it.
  const kept = changeMe({ wallpaper: chosen ?? (S.ui?.default_wallpaper || null) })
  applyWallpaper()
  await kept
}
