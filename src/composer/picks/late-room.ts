// Stickers, animated pictures and the emoji tables come after the first screen.
import { late } from '../../core/late'

export const picks = late(() => import('./room'))
