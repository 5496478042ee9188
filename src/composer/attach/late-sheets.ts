// What stands between picking and sending isn't needed on the first screen.
import { late } from '../../core/late'

export const sheets = late(() => import('./sheets'))

export const attachSheet = sheets.task('attachSheet')
export const confirmMedia = sheets.task('confirmMedia')
export const confirmMediaBatch = sheets.task('confirmMediaBatch')
