import { late } from '../../core/late'

const room = late(() => import('./fetch-file'))
export const loadDownloads = room.load

export const downloadWithProgress: typeof import('./fetch-file').fetchFile = async (...asked) =>
  (await room.load()).fetchFile(...asked)
export const keepSent: typeof import('./fetch-file').keepSent = async (...sent) =>
  (await room.load().catch(() => undefined /* it can be fetched */))?.keepSent(...sent)
