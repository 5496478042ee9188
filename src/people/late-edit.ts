// Accounts, profiles and photos to change: the first screen does without.
import { late } from '../core/late'

export const edit = late(() => import('./edit'))

export const accountsSheet = edit.task('accountsSheet')
export const openEditProfile = edit.task('openEditProfile')
