import { late } from '../../core/late'

export const appLockSheet = late(() => import('./lock-sheet')).task('appLockSheet')
