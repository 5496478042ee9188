// The signed-in user's photos: the newest one is what others see.
import { app } from '../../core/app'
import { tellFailure } from '../../core/failures'
import { api } from '../../core/net/api'
import { changeMe } from '../../core/net/copies'
import { authToken } from '../../core/net/origins'
import { ACCOUNTS } from '../../core/net/roster'
import { S, type User } from '../../core/state'
import { guard } from '../../core/ui/guard'
import { needPicture } from '../../core/ui/need-picture'
import { screenBusy } from '../../core/ui/screen-busy'
import { toast } from '../../core/ui/toast'
import type { ProfilePhoto } from '../types'

/** A photo on a slow link. */
export const PHOTO_MS = 120_000
const LONG_EDGE = 1280

/** A picture in the size that people look at. */
export async function smallPhoto(file: File): Promise<File> {
  await needPicture(file)
  return app.downscaleImage(file, LONG_EDGE).catch(() => file)
}

/** What the server says of the signed-in user now, also in the list of this device's accounts. */
export async function ownChanged(fields: Partial<User>): Promise<void> {
  if (!S.me) return
  const kept = changeMe(fields)
  ACCOUNTS.remember(S.me, authToken())
  await kept
}

/** Another device of this person has changed them. Whoever is busy sees it on the next page. */
export function ownChangedElsewhere(fields: Partial<User>): void {
  void ownChanged(fields)
  if (S.tab === 'profile' && S.area !== 'chat' && !screenBusy()) app.switchTab('profile')
}

export async function myPhotos(): Promise<ProfilePhoto[]> {
  const { id, avatar } = S.me!
  const { photos } = await api<{ photos: ProfilePhoto[] }>(`/users/${id}/photos`)
  return photos.length || !avatar ? photos : [{ id: 0, file_path: avatar }]
}

let adding = false

/** Picks and uploads one photo; while it is on its way, another tap does nothing. */
export function addMyPhoto(added?: (answer: { avatar: string }) => void): void {
  if (adding) return
  app.pickFile('image/*', async file => {
    if (adding) return
    adding = true
    const owner = S.me?.id
    try {
      toast('در حال آپلود…')
      const body = new FormData()
      body.append('file', await smallPhoto(file))
      const answer = await api<{ avatar: string }>('/me/photos', { method: 'POST', body, timeout: PHOTO_MS })
      if (S.me?.id !== owner) return
      await ownChanged(answer)
      toast('عکس اضافه شد')
      added?.(answer)
    } catch (failure) {
      tellFailure(failure, 'آپلود نشد')
    } finally {
      adding = false
    }
  })
}

/** True once the photo is gone. */
export function deleteMyPhoto(id: number): Promise<boolean> {
  return guard(
    async () => ownChanged(await api<{ avatar: string }>(`/me/photos/${id}`, { method: 'DELETE' })),
    'عکس حذف نشد',
  )
}

/** The photos to leaf through; without any, the way to the first one. */
export async function openMyPhotos(changed?: () => void): Promise<void> {
  const photos = await myPhotos().catch((): ProfilePhoto[] => (S.me?.avatar ? [{ id: 0, file_path: S.me.avatar }] : []))
  if (!photos.length) return addMyPhoto(changed)
  void app.openMediaList(
    photos.map(photo => ({ ...photo, type: 'image' as const })),
    0,
    photos[0]!.id
      ? {
          onDelete: async ({ id }) => {
            const gone = await deleteMyPhoto(id)
            if (gone) changed?.()
            return gone
          },
        }
      : {},
  )
}
