import { late } from '../../core/late'

export const wallpaperSheet = late(() => import('./wallpaper-sheet')).task('wallpaperSheet')
