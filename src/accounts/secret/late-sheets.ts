import { late } from '../../core/late'

export const secretSheets = late(() => import('./sheets'))
