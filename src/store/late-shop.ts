import { late } from '../core/late'

export const shop = late(() => import('./shop'))
