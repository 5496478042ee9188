import { late } from '../core/late'

export const newPeople = late(() => import('./new-people'))
