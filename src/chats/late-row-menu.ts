import { late } from '../core/late'

export const rowMenu = late(() => import('./row-menu'))
