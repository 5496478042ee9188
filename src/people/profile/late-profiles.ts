import { late } from '../../core/late'

export const profiles = late(() => import('./profiles'))
